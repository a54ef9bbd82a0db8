#include "sandbox/packets/form_packets.h"

#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"

namespace orvessa::packets {
namespace {

using Protocol = TavrinUiProtocol;

void WriteTable(WireWriter& w, const TavrinNode& node) {
  w.C(int(node.columns.size()));
  for (const TavrinColumn& column : node.columns) w.S(Spoken(column.caption)).C(column.weight).C(int(column.align));
  w.H(int(node.rows.size()));
  for (const TavrinTableRow& row : node.rows) {
    for (const std::string& cell : row.cells) w.S(Spoken(cell));
    w.S(row.command).C(int(row.tone));
  }
}

Bytes Body(const TavrinNode& n) {
  using enum TavrinNodeKind;
  WireWriter w;
  switch (n.kind) {
    case Header: w.S(Spoken(n.text)); break;
    case Text: w.S(Spoken(n.text)).C(int(n.tone)); break;
    case KeyValue: w.S(Spoken(n.label)).S(Spoken(n.text)).C(int(n.tone)); break;
    case Separator: break;
    case Toggle:
      w.S(n.key).S(Spoken(n.label)).S(Spoken(n.hint)).C(n.value).S(n.commandOn).S(n.commandOff).C(n.disabled);
      break;
    case Choice:
      w.S(n.key).S(Spoken(n.label)).S(Spoken(n.hint)).C(int(n.options.size()));
      for (const TavrinOption& option : n.options) w.S(option.value).S(Spoken(option.caption));
      w.S(n.selected).S(n.command).C(int(n.style)).C(n.disabled);
      break;
    case Number:
      w.S(n.key)
          .S(Spoken(n.label))
          .S(Spoken(n.hint))
          .D(n.minimum)
          .D(n.maximum)
          .D(n.step)
          .D(n.number)
          .S(Spoken(n.suffix));
      w.S(n.command).S(n.commandDec).S(n.commandInc).C(n.disabled);
      break;
    case Input:
      w.S(n.variable).S(Spoken(n.label)).S(Spoken(n.placeholder)).S(n.text).H(n.maxLength).C(n.numeric);
      break;
    case ButtonRow: w.C(int(n.actions.size())); [[fallthrough]];
    case Button:
      for (const TavrinAction& a : n.actions)
        w.S(Spoken(a.caption)).S(a.command).C(int(a.style)).S(Spoken(a.confirm)).C(a.close ? Protocol::ButtonClose : 0);
      break;
    case ListRow: {
      const TavrinAction& action = n.actions.at(0);
      w.D(n.iconItemId)
          .S(Spoken(n.label))
          .S(Spoken(n.hint))
          .C(int(n.tone))
          .S(Spoken(action.caption))
          .S(action.command)
          .C(int(action.style));
      break;
    }
    case Pager: w.H(n.page).H(n.pages).S(n.command); break;
    case Table: WriteTable(w, n); break;
    case Timer: w.S(Spoken(n.label)).D(n.seconds).S(Spoken(n.doneText)); break;
  }
  return w.Bytes();
}

}  // namespace

Bytes ServerForm(const TavrinForm& form) {
  WireWriter w = Begin(ServerFormOpcode::Form);
  w.C(Protocol::Version).C((form.opens ? Protocol::FlagOpen : 0) | (form.resetScroll ? Protocol::FlagResetScroll : 0));
  w.S(form.id)
      .D(form.revision)
      .C(form.large)
      .D(form.owner)
      .S(Spoken(form.title))
      .C(int(form.statusKind))
      .S(Spoken(form.statusText));
  w.C(int(form.tabs.size()));
  for (const TavrinTab& tab : form.tabs) w.S(tab.id).S(Spoken(tab.caption)).S(tab.command);
  w.S(form.activeTab).H(int(form.nodes.size()));
  for (const TavrinNode& node : form.nodes) {
    const Bytes body = Body(node);
    w.C(int(node.kind)).H(int(body.size())).B(body);
  }
  return w.Bytes();
}

Bytes ServerFormClosed(std::string_view formId) { return Begin(ServerFormOpcode::Closed).S(formId).Bytes(); }

}  // namespace orvessa::packets
