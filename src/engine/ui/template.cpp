/*
 * Parses a small markup into nodes once and builds elements from them as often as needed.
 * TreeReader goes through the text by recursion, one ReadElement call for each element, and fails
 * at the first thing it does not know. The finished Template is const, and CloneInto only reads
 * it: Clone walks the nodes in their order and makes one element from each.
 */
#include "engine/ui/template.h"

#include <algorithm>

#include "engine/ui/controls/button.h"
#include "engine/ui/controls/image.h"
#include "engine/ui/controls/label.h"
#include "engine/ui/core/source_reader.h"
#include "runtime/text_numbers.h"

namespace engine::ui {
namespace {

using Kind = Template::Kind;
using Node = Template::Node;

constexpr SourceReader::Syntax TreeSyntax{"<!--", "-->", 256 * 1024};
constexpr int MaxElements = 4096;
constexpr int MaxLevels = 32;

constexpr std::pair<std::string_view, Kind> Kinds[] = {
    {"box", Kind::Box}, {"label", Kind::Label}, {"button", Kind::Button}, {"image", Kind::Image}};
constexpr std::pair<std::string_view, char> Entities[] = {{"&amp;", '&'},  {"&lt;", '<'},    {"&gt;", '>'},
                                                          {"&quot;", '"'}, {"&apos;", '\''}, {"&#10;", '\n'}};

class TreeReader {
 public:
  TreeReader(std::string_view text, std::string_view name) : source(text, name, TreeSyntax) {}

  // At least one element is required, since the first is read before the end is tested; an empty
  // text fails there. Several roots may follow one another.
  std::vector<Node> ReadAll() {
    std::vector<Node> roots;
    source.SkipBlanks();
    do {
      roots.push_back(ReadElement(1));
      source.SkipBlanks();
    } while (!source.AtEnd());
    return roots;
  }

 private:
  // `level` bounds the recursion here and, as Clone follows the same tree, there too. `elements`
  // counts over the whole text, not for each root.
  Node ReadElement(int level) {
    if (level > MaxLevels) source.Fail(Concat("more than ", MaxLevels, " levels"));
    if (++elements > MaxElements) source.Fail(Concat("more than ", MaxElements, " elements"));
    source.Expect("<");
    const std::string_view tag = source.Name("an element");
    const auto* known = std::ranges::find(Kinds, tag, [](const auto& entry) { return entry.first; });
    if (known == std::end(Kinds)) source.Fail(Concat("unknown element '", tag, "'"));

    Node node;
    node.kind = known->second;
    ReadAttributes(node);
    if (source.Skip("/>")) return node;
    source.Expect(">");
    // Runs until a closing tag begins. Bare words between tags fail in ReadElement, which expects
    // an opening bracket, so they belong in the `text` attribute.
    for (source.SkipBlanks(); !source.Skip("</"); source.SkipBlanks()) node.children.push_back(ReadElement(level + 1));
    if (!source.SkipName(tag)) source.Fail(Concat("expected the end of '", tag, "'"));
    source.SkipBlanks();
    source.Expect(">");
    return node;
  }

  void ReadAttributes(Node& node) {
    std::vector<std::string_view> seen;
    // Each attribute needs a blank before it. Without one the loop ends, and ReadElement fails
    // because the tag does not end there.
    while (source.SkipBlanks() && source.Peek() != '/' && source.Peek() != '>') {
      const std::string_view key = source.Name("an attribute");
      if (std::ranges::count(seen, key) > 0) source.Fail(Concat("'", key, "' stands twice"));
      seen.push_back(key);
      source.Expect("=");
      Assign(node, key, Unescape(source.Quoted()));
    }
  }

  // `text` on a box or an image ends in the last branch, like an attribute that does not exist.
  void Assign(Node& node, std::string_view key, std::string value) const {
    if (key == "name") {
      node.name = std::move(value);
    } else if (key == "class") {
      node.classes = std::move(value);
    } else if (key == "text" && (node.kind == Kind::Label || node.kind == Kind::Button)) {
      node.text = std::move(value);
    } else if (key == "tooltip") {
      node.tooltip = std::move(value);
    } else if (key == "pick" || key == "focus") {
      // If `pick` or `focus` is left out, its optional stays empty, and Clone leaves the element's
      // own setting alone.
      if (value != "true" && value != "false") source.Fail("expected true or false");
      (key == "pick" ? node.pick : node.focus) = value == "true";
    } else {
      source.Fail(Concat("unknown attribute '", key, "'"));
    }
  }

  // What was replaced goes to `plain` and is not searched again, so `&amp;lt;` gives `&lt;` and
  // not a bracket. A lone `&` fails.
  std::string Unescape(std::string_view rest) const {
    std::string plain;
    for (std::size_t at; (at = rest.find('&')) != std::string_view::npos;) {
      plain += rest.substr(0, at);
      rest.remove_prefix(at);
      const auto* entity = std::ranges::find_if(Entities, [&](const auto& e) { return rest.starts_with(e.first); });
      if (entity == std::end(Entities)) source.Fail("unknown entity");
      plain += entity->second;
      rest.remove_prefix(entity->first.size());
    }
    return plain += rest;
  }

  SourceReader source;
  int elements = 0;
};

Owned<Element> MakeOfKind(const Node& node) {
  switch (node.kind) {
    case Kind::Label: return Make<Label>(node.text);
    case Kind::Button: return Make<Button>(node.text);
    case Kind::Image: return Make<Image>();
    case Kind::Box: break;
  }
  return Make();
}

// Builds an element with everything below it before appending it, so that the parent gets each
// subtree complete.
Ref<Element> Clone(const Node& node, const Ref<Element>& parent) {
  Owned<Element> element = MakeOfKind(node);
  element->SetName(node.name);
  element->AddClass(node.classes);
  element->tooltip = node.tooltip;
  if (node.pick) element->SetPickable(*node.pick);
  if (node.focus) element->SetFocusable(*node.focus);
  for (const Node& child : node.children) Clone(child, element);
  return parent->Insert(parent->Count(), std::move(element));
}

}  // namespace

std::shared_ptr<const Template> Template::Parse(std::string_view text, std::string_view name) {
  auto tree = std::make_shared<Template>();
  tree->roots = TreeReader(text, name).ReadAll();
  return tree;
}

// Appends all roots in order but returns only the first; the others can be reached through the
// parent. Without roots the result is a default Ref.
Ref<Element> Template::CloneInto(const Ref<Element>& parent) const {
  Ref<Element> first;
  for (const Node& root : roots) {
    const Ref<Element> clone = Clone(root, parent);
    if (&root == &roots.front()) first = clone;
  }
  return first;
}

}  // namespace engine::ui
