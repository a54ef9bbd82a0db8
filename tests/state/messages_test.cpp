/*
 * Decodes server messages built by the sample packet writers and checks the chat history, cinema
 * state and dialogue pages made from them. Packets are either read back and compared or damaged at
 * a chosen offset, with the expected error beside the damaged bytes. Dialogue markup is parsed
 * into a node tree, the tree into rows, and a row together with the player's inputs into a
 * request. A cinema frame travels as the text of such a page, so its tests reuse the page builder.
 */
#include "protocol/deployment.h"
#include "runtime/text.h"
#include "samples.h"
#include "state/messages/npc_dialogue.h"

namespace orvessa {
namespace {

using namespace samples;
using namespace packets;

TEST(ChatLines, EachChannelHasItsTrailer) {
  // The tuple holds references, so a decoded temporary must be compared within the same expression
  // that creates it.
  const auto fields = [](const ChatMessage& m) {
    return std::tie(m.objectId, m.channel, m.systemMessageId, m.castleId, m.sharedLocationId, m.backgroundStyle,
                    m.speakerLevel, m.name, m.text, m.playerSpeaker, m.gmSpeaker);
  };
  // Each line is paired with its encoded size, since the fields after the text depend on the
  // channel and the speaker.
  const std::pair<ChatMessage, std::size_t> cases[] = {
      {{.objectId = Wolf, .text = "a"}, 20},
      {{.channel = 25, .systemMessageId = 7}, 18},
      {{Me, 0, 0, 3, 0, 4, 0, "b", "a", true}, 32},
      {{Me, 9, 0, 3, 0, 4, 0, "b", "a", true}, 33},
      {{Me, 2, 0, 3, 65535, 4, 40, "b", "a", true}, 33},
      {{Me, 2, 0, 0, 0, 0, 0, "b", "a", true, true}, 33},
  };
  for (const auto& [line, size] : cases) {
    EXPECT_EQ(Chat(line).size(), size);
    EXPECT_EQ(fields(ChatMessage::Decode(Chat(line))), fields(line));
  }
  // Offsets in the plain line: one opcode byte and a four-byte object id put the channel at 5, and
  // the channel and a two-byte empty name put the NPC-string marker at 11. The whisper has a
  // one-letter name, which moves its later fields by two bytes.
  const Bytes plain = Chat(cases[0].first), whisper = Chat(cases[4].first);
  ExpectRefusals(ChatMessage::Decode, {{Shorter(plain), "Truncated packet"},
                                       {With(plain, 5, 19), "Invalid chat identity/channel"},
                                       {With(plain, 11, 5), "?Unsupported NPC-string chat marker"},
                                       {With<Byte>(plain, -1, 1), "?Unsupported chat trailer field"},
                                       {With<Byte>(whisper, 21, 1), "?Unsupported whisper relationship"},
                                       {With<Byte>(whisper, 25, 2), "Invalid location sharing flag"},
                                       {With<std::uint16_t>(whisper, 26, 0), "Invalid shared location"}});
}

TEST(ChatLines, TheHistoryKeepsTheNewest200) {
  ChatStore chat;
  for (int id = 1; id <= 200; ++id) chat.Apply(Chat({.objectId = id}));
  const auto message = chat.ApplySystem(packets::SystemMessage({35}));
  // The system message is the 201st entry, so the line with id 1 drops out and id 2 becomes the
  // oldest. The revision counts all 201 changes, not the lines kept.
  EXPECT_EQ(std::tuple(chat.Messages().size(), chat.Messages().front()->objectId, chat.Revision()),
            std::tuple(200, 2, 201));
  EXPECT_EQ(std::pair(chat.Messages().back()->channel, chat.Messages().back()->systemMessageId), std::pair(-2, 35));
  chat.Reset();
  // The returned message must remain readable after the store has dropped its history.
  EXPECT_EQ(message->id, 35);
}

TEST(ChatLines, CommandsAreRecognised) {
  // Case and surrounding spaces do not matter, but an argument makes it a different command.
  EXPECT_TRUE(ChatRequests::IsLocationCommand(" /LoC "));
  EXPECT_FALSE(ChatRequests::IsLocationCommand("/loc 1"));
  // A voiced command needs a letter straight after the dot, and only spaces may come before the
  // dot.
  for (const char* text : {"  .menu", ".я"}) EXPECT_TRUE(ChatRequests::IsVoicedCommand(text));
  for (const char* text : {"", ". ", ".5", "...", "a.b"}) EXPECT_FALSE(ChatRequests::IsVoicedCommand(text));
}

TEST(SystemMessages, EveryKindOfArgumentHasItsWidth) {
  using A = SystemMessageArgument;
  const std::pair<A, std::size_t> cases[] = {
      {{.type = 0, .text = "я"}, 4},
      {{.type = 1, .number = -1}, 4},
      {{2, 20001}, 4},
      {{3, 57}, 4},
      {{4, 1177, 65535, 2}, 8},
      {{5, 65535}, 2},
      {{.type = 6, .number = 1LL << 40}, 8},
      {{.type = 7, .position = {1, 2, 3}}, 12},
  };
  for (const auto& [argument, width] : cases) {
    // Sixteen arguments is the most a message may carry; seventeen are refused below.
    const orvessa::SystemMessage message{65535, std::vector(16, argument)};
    // Four header bytes, then a one-byte type before each argument. For the eight-byte number this
    // gives 4 + 16 * 9 = 148.
    EXPECT_EQ(packets::SystemMessage(message).size(), 4 + 16 * (1 + width));
    EXPECT_EQ(orvessa::SystemMessage::Decode(packets::SystemMessage(message)), message);
  }
  ExpectRefusals(orvessa::SystemMessage::Decode,
                 {{packets::SystemMessage({1, std::vector<A>(17)}), "System message argument limit"},
                  {packets::SystemMessage({1, {{8}}}), "?Unsupported system message argument 8"},
                  {Longer(packets::SystemMessage({1})), "Unexpected trailing bytes"}});
}

TEST(SystemMessages, AScreenMessageMayHaveATail) {
  // The values 5 and 2 overwrite the fields at offsets 15 and 19. The parse then gives hide as
  // true although the sample set it to false, small stays false, and the extra tail is tolerated.
  const Bytes packet = Longer(With(With(ScreenText({1, 2, 3, false, false, true, 4000, "Осада"}), 15, 5), 19, 2));
  const ScreenMessage m = ScreenMessage::Parse(packet).value();
  EXPECT_EQ(std::tuple(m.type, m.systemMessageId, m.position, m.hide, m.small, m.effect, m.timeMilliseconds, m.text),
            std::tuple(1, 2, 3, true, false, true, 4000, "Осада"));
  // A packet that is not a screen message gives an empty optional instead of an error.
  EXPECT_FALSE(ScreenMessage::Parse(Bytes{0xFE, 0x39}));
}

TEST(Sounds, ACueIsCheckedAfterItsLength) {
  const orvessa::PlaySound cue =
      orvessa::PlaySound::Decode(packets::PlaySound({1, "Тема города", true, Wolf, {1, 2, 3}, 9}));
  EXPECT_EQ(std::tuple(cue.type, cue.name, cue.bindToObject, cue.objectId, cue.position, cue.playingTime),
            std::tuple(1, "Тема города", true, Wolf, WorldPosition{1, 2, 3}, 9));
  // Type 3 is invalid by itself, yet the last case reports trailing bytes, which shows that the
  // length is checked before the fields.
  ExpectRefusals(orvessa::PlaySound::Decode, {{packets::PlaySound({3, "a"}), "Invalid PlaySound fields"},
                                              {packets::PlaySound({}), "Invalid PlaySound fields"},
                                              {packets::PlaySound({0, "a\u0085"}), "Invalid PlaySound name"},
                                              {Longer(packets::PlaySound({3})), "Unexpected trailing bytes"}});
}

TEST(Cinema, AFrameFollowsStrictRules) {
  const std::string page = NpcDialogue::Decode(packets::CinemaFrame(Broadcast()))->html;
  // Swaps one piece of the valid frame text and wraps the result in a page with object id 0, the
  // only id a control frame may have.
  const auto changed = [&](const char* from, const std::string& to) { return NpcPage(0, Replace(page, from, to)); };
  const orvessa::CinemaFrame frame = orvessa::CinemaFrame::TryRead(changed("positionMs=", "positionMs=00")).value();
  // Leading zeros are accepted on input, and encoding the frame again gives the original bytes.
  EXPECT_EQ(packets::CinemaFrame(frame), packets::CinemaFrame(Broadcast()));
  EXPECT_EQ(orvessa::CinemaFrame::TryRead(changed("volume=800\n", "")).value().volume, 0);
  // A stopped frame may leave its texts empty; turning the playing frame into a stopped one while
  // keeping them is refused below.
  EXPECT_TRUE(
      orvessa::CinemaFrame::TryRead(packets::CinemaFrame({frame.session, "", "", "stopped"})).value().Stopped());
  // Another format version is not taken for a control frame at all, so the result is empty and
  // nothing is thrown.
  EXPECT_FALSE(orvessa::CinemaFrame::TryRead(changed("TV/1", "TV/2")));

  // These carry the right prefix, so any defect is an error and not an ordinary page. Among them
  // are a missing final line break, an unknown key, a volume above 1000, a signed number and
  // 9223372036854775808, one more than a signed 64-bit integer holds.
  for (const Bytes& wrong :
       {NpcPage(1, page), NpcPage(0, page, 0, true), NpcPage(0, orvessa::CinemaFrame::Prefix), changed("800\n", "800"),
        changed("800\n", "800\nx=1\n"), changed("=800", "=1001"), changed("=10000", "=+1"), changed("=10000", "=12000"),
        changed("=7", "=9223372036854775808"), changed("playing", "stopped"), changed("playing", "Playing"),
        changed("one_1", "one/1"), changed("0f8f", "0g8f"), changed("track", "Track"), changed("https", "http"),
        changed("=800", "=" + std::string(3000, '0'))}) {
    ExpectRefusals(orvessa::CinemaFrame::TryRead, {{wrong, "Invalid Tavrin TV control frame"}});
  }
}

TEST(Cinema, PlaysFromOneHostOnly) {
  // The asterisk stands for the configured host, so the cases hold for any deployment.
  const auto allowed = [](const char* url) {
    return orvessa::CinemaFrame::AllowedUrl(Replace(url, "*", Deployment::Current().publicWebHost));
  };
  for (const char* url : {"https://*/a.mp4", "https://*:443/a?b"}) EXPECT_TRUE(allowed(url)) << url;
  // The host must match exactly: a user part, a backslash or a longer domain that merely begins
  // with it could lead elsewhere. Port 443 may be written out because it is the https default.
  for (const char* url : {"", "/a.mp4", "http://*/a", "https://*:444/a", "https://u@*/a", "https://*@evil.example/",
                          "https://*/a#b", "https://*\\@evil.example/", "https://*.evil.example/a", "https://*/a b"}) {
    EXPECT_FALSE(allowed(url)) << url;
  }
}

TEST(Cinema, ThePositionRunsFromTheMomentOfSending) {
  CinemaStore store;
  orvessa::CinemaFrame frame = Broadcast();
  // The last argument is the frame's age in seconds on arrival; at five it is already too old.
  EXPECT_FALSE(store.Accept(frame, 100, 5));
  ASSERT_TRUE(store.Accept(frame, 100, 1));
  // The frame was sent at position 10 and is one second old, hence 11. Two seconds later the sum
  // would be 13, but the position stops at 12.
  EXPECT_EQ(std::pair(store.PositionSeconds(100), store.PositionSeconds(102)), std::pair(11.0, 12.0));
  // Sent at 99 by this clock, the frame lives for five seconds, up to but not including 104.
  EXPECT_TRUE(store.Fresh(103.9) && !store.Fresh(104));
  // Revision 6 is refused while the session is unchanged and accepted once the session differs, so
  // revisions count only within one session.
  frame.revision = 6, frame.status = "paused";
  EXPECT_FALSE(store.Accept(frame, 100, 0));
  frame.session[0] = '1';
  EXPECT_TRUE(store.Accept(frame, 100, 0));
  // A paused frame keeps its position however much time passes.
  EXPECT_EQ(store.PositionSeconds(102), 10);

  // Measures along one axis from the screen's position, so the argument is the exact distance.
  const auto from = [&](int distance) { return store.CanInteract({82546 + distance, 147479, -3299}); };
  // Even at distance zero, interaction needs the screen's static object to have been observed, and
  // removing that object ends it again.
  EXPECT_FALSE(from(0));
  store.ObserveStatic({.objectId = 9, .permanentId = 22220910, .type = 0});
  EXPECT_TRUE(from(1799) && !from(1800));
  store.Removed(9);
  EXPECT_FALSE(from(0));
}

Snapshot<NpcDialogue> Page(std::string_view html) { return NpcDialogue::Decode(NpcPage(Wolf, html)); }

std::string Times(int count, const std::string& text) { return Join(std::vector(count, text), ""); }

// Writes an element as its tag with the children in parentheses and a text node as bare text, so
// neighbouring text nodes look like one.
std::string Tree(const NpcHtmlNode& node) {
  std::string inside;
  for (const NpcHtmlNode& child : node.children) inside += Tree(child);
  return node.tag == "text" ? node.text : node.tag + "(" + inside + ")";
}

TEST(NpcPages, SloppyMarkupStillMakesATree) {
  // An opening a or p closes the one still open, and a stray closing tag is ignored. In the third
  // case the inner tr closes the outer row, so the nested table stays empty and 2 lands in a
  // second row of the outer table. An unclosed comment swallows the rest.
  const std::pair<const char*, const char*> cases[] = {
      {"<A>1<a>2</td>3", "a(1)a(23)"},
      {"<div><p>1<br>2<p>3</DIV>4", "div(p(1br()2)p(3))4"},
      {"<table><tr><td>1<table><tr><td>2", "table(tr(td(1table()))tr(td(2)))"},
      {"<!DOCTYPE x>1</ p><font/>2<!--> -->3<!-- 4", "1font()23"},
      {"<style>a<b</STYLE x='>'>1<script>2", "1"},
      {"<img alt='>'>1<b 2", "img()1"},
      {"<button value=x>1<button>2", "button()1button(2)"},
      {"5&#57; &amp;&#1103;&bogus;", "5Остра &я&bogus;"},
  };
  for (const auto& [html, tree] : cases) EXPECT_EQ(Tree(ParseNpcHtml(html)), Concat("document(", tree, ")")) << html;

  // Attribute names ignore case and the later a wins, with its character reference decoded to 9.
  const NpcHtmlNode node = ParseNpcHtml("<td A=1 a = \"&#57; x\" 9b=' 700 ' c=-1\u00a0d>").children.at(0);
  EXPECT_EQ(node.attributes.size(), 4);
  EXPECT_EQ(node.Attribute("A"), "9 x");
  // The second argument is the fallback and the third the upper bound: 700 becomes 600, while -1
  // and the absent e both give 5.
  EXPECT_EQ(std::tuple(node.Number("b", 5, 600), node.Number("c", 5, 600), node.Number("e", 5, 600)),
            std::tuple(600, 5, 5));
}

TEST(NpcPages, ATreeBecomesRows) {
  // Covers what makes a row and what does not: the title, a link with blank text and an input with
  // the invalid name 1n leave none, a link without an action becomes plain text, and the cells of
  // a table row are joined by a space.
  const auto page = Page(
      "<title>T</title> Добро\n <font>пожаловать</font><br><table><tr><td>a<td>b</table><a action='bypass "
      "x'>Да<br>же</a>"
      "<a>так</a><a action=y> </a><button value=Нет action=z><edit var=n value=1><edit var=1n>"
      "<combobox var=c value=v list=';a;;b'>");
  std::vector<std::string> rows;
  for (const DialogueRow& row : page->rows) rows.push_back(Concat(row.kind, " ", row.text, "|", row.action));
  EXPECT_THAT(rows, testing::ElementsAre("0 Добро пожаловать|", "0 a b|", "1 Да же|bypass x", "0 так|", "1 Нет|z",
                                         "2 n|", "2 c|"));
  // The list yields the choices a and b once its empty parts are skipped. The given value v is not
  // among them, so c starts at a.
  EXPECT_EQ(page->initialInputs, (DialogueInputs{{"c", "a"}, {"n", "1"}}));
  // Nodes point into the page's own rows, so the rows must not move once the links are set.
  EXPECT_EQ(page->document.children.back().row, &page->rows.back());
  EXPECT_FALSE(Page(" <title>T</title>")->hasVisibleContent);
  EXPECT_TRUE(Page("<hr>")->hasVisibleContent);
}

TEST(NpcPages, LimitsBoundAPage) {
  // Writes A0 as well as a0, which are one name, so the tag has count distinct attributes and the
  // repeat uses up none of the limit.
  const auto attributes = [](int count) {
    std::string tag = "<p A0";
    for (int i = 0; i < count; ++i) tag += Concat(" a", i);
    return tag + ">";
  };
  // These sit right at the limits; the first four refused pages below go one step beyond.
  for (const std::string& html : {Times(39, "<b>") + "<br>", Times(1535, "<br>"), attributes(32), Times(512, "<p>a")}) {
    EXPECT_NO_THROW(Page(html));
  }
  ExpectRefusals(NpcDialogue::Decode,
                 {{NpcPage(0, Times(40, "<b>")), "NPC HTML nesting limit"},
                  {NpcPage(0, Times(1536, "<br>")), "NPC HTML node limit"},
                  {NpcPage(0, attributes(33)), "NPC HTML attribute limit"},
                  {NpcPage(0, Times(513, "<p>a")), "NPC dialogue row limit"},
                  {NpcPage(0, "<combobox var=c list=" + Times(65, "a;") + ">"), "NPC HTML choice limit"},
                  {NpcPage(0, "<edit var=c value='&#10;'>"), "Invalid NPC input default"},
                  {With<Byte>(NpcPage(0, ""), -1, 2), "Invalid NPC HTML header"},
                  {Revive(1), "NpcHtmlMessage or Main520 NpcQuestHtmlMessage required"}});
}

TEST(NpcPages, AnActionBecomesItsRequest) {
  // Gives the request as its opcode and text, or the error text if it was refused. By default x
  // has a value but no field on the page, and m holds the text $n.
  const auto outcome = [](const std::string& action,
                          const DialogueInputs& inputs = {{"n", ""}, {"m", "$n"}, {"x", "1"}}) {
    const auto page = Page("<a action='" + action + "'>go</a><edit var=n><edit var=m>");
    Bytes request;
    const std::string error = support::Thrown([&] { request = page->Request(page->rows[0], inputs); });
    return error.empty() ? Concat(int{request[0]}, " ", WireReader(ByteSpan(request).subspan(1)).S(1024)) : error;
  };
  // Substitution runs once: $m becomes $n and is not expanded again, and $5 stays because it is no
  // field name. An empty input is fine inside a command but not as the whole of it.
  const std::pair<const char*, const char*> cases[] = {
      {"bypass -h npc_5_Chat 0", "35 npc_5_Chat 0"},
      {" BYPASS  x $5 $m", "35 x $5 $n"},
      {"bypass buy $n", "35 buy "},
      {"link quest/a.html", "34 quest/a.html"},
      {"bypass buy $x", "InvalidOperationError: Заполни поле x"},
      {"bypass $n", "DataError: Invalid dialogue action"},
      {"bypass  ", "NotSupportedError: Это действие пока недоступно"},
  };
  for (const auto& [action, expected] : cases) EXPECT_EQ(outcome(action), expected);
  // A link must be a relative path to an html page that cannot climb out of its folder or name a
  // drive.
  for (const std::string path : {"../a.htm", "/a.htm", "\\a.htm", "c:a.htm", "a.txt"}) {
    EXPECT_EQ(outcome("link " + path), "DataError: Invalid dialogue link");
  }
  // A line break typed into a field must not reach the command.
  EXPECT_EQ(outcome("bypass $n", {{"n", "1\nadmin"}}), "DataError: Invalid dialogue input");

  // Both pages have the same markup, but a row is recognised by belonging to its page, not by its
  // content, so the twin's row is refused.
  const auto page = Page("<a action='bypass x'>go</a>"), twin = Page(page->html);
  EXPECT_THROW(page->Request(twin->rows[0]), InvalidOperationError);
}

}  // namespace
}  // namespace orvessa
