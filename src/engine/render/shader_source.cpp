/*
 * Turns the text of a `.shader` file into a ShaderSource: declarations become properties, keywords
 * and defaults, and GLSL lines are gathered into the sections of the passes. Parser goes through
 * the lines once, and its `code` list decides what a line means: while it is empty a line is a
 * declaration, otherwise it is code for the strings that the list points at. A property has to be
 * declared above the pass lines that use it, since nothing is looked up again later. What can only
 * be known at the end is checked in Finish.
 */
#include "engine/render/shader_source.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "engine/render/declaration_lines.h"
#include "engine/render/shader.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

// OwnFile is the index in `source.files` of the shader file itself; index 0 is the engine's code,
// and includes follow from 2.
constexpr int LongestArray = 256, OwnFile = 1;

using Words = std::initializer_list<std::string_view>;

// Something that a pass sets, such as `cull back`.
struct Setting {
  std::string_view name;
  std::initializer_list<int RenderState::*> fields;  // one word for each follows the name
  Words codes;                                       // the word for each code, in their order
};
// The position of a word is its code, so the order has to match the constants of RenderState:
// `sourceAlpha` is at 5, as BlendSourceAlpha is. The assertion below compares lengths only.
constexpr Setting Settings[] = {
    {"blend",
     {&RenderState::source, &RenderState::destination},
     {"zero", "one", "destinationColor", "sourceColor", "restOfDestinationColor", "sourceAlpha", "restOfSourceColor",
      "destinationAlpha", "restOfDestinationAlpha", "sourceAlphaSaturated", "restOfSourceAlpha"}},
    {"test",
     {&RenderState::test},
     {"off", "never", "less", "equal", "lessOrEqual", "greater", "notEqual", "greaterOrEqual", "always"}},
    {"write", {&RenderState::write}, {"off", "on"}},
    {"cull", {&RenderState::cull}, {"none", "front", "back"}}};
static_assert(Settings[0].codes.size() == RenderState::BlendCodes &&
              Settings[1].codes.size() == RenderState::TestCodes && Settings[3].codes.size() == RenderState::CullCodes);

const Setting* FindSetting(std::string_view name) {
  const auto* found = std::ranges::find(Settings, name, &Setting::name);
  return found == std::end(Settings) ? nullptr : found;
}

bool IsIdentifier(std::string_view word) {
  return !word.empty() && !std::isdigit(static_cast<unsigned char>(word[0])) &&
         std::ranges::all_of(word, [](unsigned char c) { return std::isalnum(c) || c == '_'; });
}

std::string LineMark(std::size_t file, int line) {
  return Concat("#line ", file * ShaderSource::LinesPerFile + line, "\n");
}

// The name of a value without its array length, if it has one.
std::string_view NameOfArray(std::string_view word) { return word.substr(0, word.find('[')); }

class Parser {
 public:
  Parser(std::string_view text, const std::string& file) : lines(text, file) { source.files = {"(engine)", file}; }

  ShaderSource Run() {
    while (lines.Next()) {
      const std::string_view first = lines.Words().empty() ? "" : lines.Word(0);
      if (first == "---") {
        BeginCode();
      } else if (lines.Text().starts_with("pass ")) {
        // A pass line also ends a code section, so no line of GLSL may begin with this word and a
        // space.
        ReadPass();
      } else if (code.empty()) {
        if (!first.empty()) Declare(first);
      } else if (first == "include") {
        Include();
      } else {
        // Blank lines are kept as well, or the line numbers after them would be off.
        AppendCode(Concat(lines.Text(), "\n"));
      }
    }
    return Finish();
  }

 private:
  void Declare(std::string_view what) {
    if (what == "shader") {
      source.name = lines.WordsFrom(1);
    } else if (what == "queue") {
      source.queue = lines.Integer(1);
    } else if (what == "tag") {
      source.tags[std::string(lines.Word(1))] = lines.WordsFrom(2);
    } else if (what == "keywords") {
      for (const std::string_view word : lines.Words().subspan(1)) source.keywords.push_back(Identifier(word));
      if (source.keywords.size() > ShaderSource::MostKeywords) lines.Fail("too many keywords");
    } else {
      ReadProperty(Choose<ShaderProperty::Scope>(what, {"property", "global", "instance"}));
    }
  }

  // The line is scope, name, kind and an optional default. The kind can also be the name of a
  // setting: `property side cull back` gives a Float with the default 2, the position of `back`,
  // and a pass can then say `cull side`.
  void ReadProperty(ShaderProperty::Scope scope) {
    using Kind = ShaderProperty::Kind;
    const std::string_view word = lines.Word(1), name = NameOfArray(word);
    const Setting* setting = FindSetting(lines.Word(2));  // the property is a number that holds one of its codes
    const Kind kind =
        setting ? Kind::Float : Choose<Kind>(lines.Word(2), {"float", "vec4", "mat4", "texture", "textures"});
    ShaderProperty property{PropertyId(Identifier(name)), kind, scope};
    if (source.Find(property.id)) lines.Fail(Concat(name, " is declared twice"));
    if (name != word) {
      // For `lights[8]` this takes 9 - 6 - 2 = 1 character after the bracket, which gives 8. Text
      // that is no number counts as 0 and fails below, as `[0]` and `[257]` do.
      const std::string_view digits = word.substr(name.size() + 1, word.size() - name.size() - 2);
      property.length = word.ends_with(']') ? ParseDigits<int>(digits).value_or(0) : 0;
      if (property.length < 1 || property.length > LongestArray || property.IsTexture())
        lines.Fail(Concat(word, " is no possible array"));
    }
    if (scope == ShaderProperty::Scope::Instance && (property.length > 0 || property.kind > Kind::Vector))
      lines.Fail("an instance has single floats and vec4 only");

    const bool hasDefault = lines.Words().size() > 3;
    if (property.IsTexture()) {
      if (hasDefault) property.standard = Choose<StandardTexture>(lines.Word(3), {"white", "grey", "black", "flat"});
    } else if (setting) {
      source.defaults.Set(property.id, Choose<int>(lines.Word(3), setting->codes));
    } else if (hasDefault) {
      source.defaults.Set(property.id, std::span<const Vec4>(lines.NumbersFrom(3)));
    } else if (property.kind == Kind::Matrix) {
      source.defaults.Set(property.id, Mat4(1));
    } else if (name.ends_with("_ST")) {
      source.defaults.Set(property.id, Vec4(1, 1, 0, 0));
    }
    source.properties.push_back(property);
  }

  // Passes declared in a row form a group that begins at `firstOfGroup`. After A and B and their
  // code, a pass C finds `passesHaveCode` set, so the group now begins at 2 and later sections no
  // longer reach A and B.
  void ReadPass() {
    if (passesHaveCode) firstOfGroup = source.passes.size();
    passesHaveCode = false;
    // `code` may point into `source.passes`, which the push_back below can move, so it is emptied
    // first. This also makes the next lines declarations again.
    code.clear();
    ShaderPass pass{Identifier(lines.Word(1))};
    if (source.PassIndex(pass.name)) lines.Fail(Concat("pass ", pass.name, " is there twice"));
    for (std::size_t at = 2; at < lines.Words().size();) {
      const Setting* setting = FindSetting(lines.Word(at++));
      if (!setting) lines.Fail(Concat("a pass has no '", lines.Word(at - 1), "'"));
      for (int RenderState::* field : setting->fields) ReadCode(pass, *setting, field, lines.Word(at++));
    }
    source.passes.push_back(std::move(pass));
  }

  // A declared property wins over a code word of the same name. The pass then records the field,
  // the property and the number of codes instead of a fixed code. A texture cannot hold a code, so
  // its name goes on to Choose like any other word.
  void ReadCode(ShaderPass& pass, const Setting& setting, int RenderState::* field, std::string_view word) const {
    const PropertyId id(word);
    if (const ShaderProperty* property = source.Find(id); property && !property->IsTexture()) {
      pass.held.push_back({field, static_cast<int>(setting.codes.size()), id});
    } else {
      pass.state.*field = Choose<int>(word, setting.codes);
    }
  }

  // Passes that are declared one after the other share the code that follows them.
  void BeginCode() {
    enum class Section { Common, Vertex, Fragment };
    const auto section = Choose<Section>(lines.Word(1), {"common", "vertex", "fragment"});
    code.clear();
    if (section == Section::Common) {
      code.push_back(&source.common);
    } else {
      if (source.passes.empty()) source.passes.push_back({std::string(MainPass)});
      for (ShaderPass& pass : std::span(source.passes).subspan(firstOfGroup))
        code.push_back(section == Section::Vertex ? &pass.vertex : &pass.fragment);
      passesHaveCode = true;
    }
    MarkNextLine();
  }

  // Puts the lines of the file into the current sections under a file number of their own, then
  // returns to the outer file. Only keyword and global declarations are acted on in it; any other
  // line, even an `include`, is copied as code.
  void Include() {
    const std::string path = lines.WordsFrom(1);
    const std::optional<std::string> text = ReadTextResource(path, "glsl");
    if (!text) lines.Fail(Concat("there is no ", path, ".glsl"));
    // The size before push_back is the index that the new file gets: the first include is file 2
    // and starts at 200001.
    AppendCode(LineMark(source.files.size(), 1));
    source.files.push_back(path + ".glsl");
    const DeclarationLines outer = std::exchange(lines, DeclarationLines(*text, source.files.back()));
    while (lines.Next()) AppendCode(Concat(DeclareIncluded() ? "" : lines.Text(), "\n"));
    // Has to come before the mark, which takes its number from `lines`.
    lines = outer;
    MarkNextLine();
  }

  // Declares a keyword or global value for an included file. It may be known already, because both stages include the
  // file.
  bool DeclareIncluded() {
    const bool keyword = lines.Text().starts_with("keywords ");
    if (!keyword && !lines.Text().starts_with("global ")) return false;
    const std::string_view name = NameOfArray(lines.Word(1));
    if (keyword ? std::ranges::count(source.keywords, name) == 0 : !source.Find(PropertyId(name)))
      Declare(lines.Word(0));
    // True also when the name was known and nothing was declared: the line is no GLSL, and Include
    // puts a blank one in its place to keep the numbering.
    return true;
  }

  void MarkNextLine() { AppendCode(LineMark(OwnFile, lines.LineNumber() + 1)); }

  void AppendCode(std::string_view text) {
    for (std::string* section : code) *section += text;
  }

  ShaderSource Finish() {
    if (source.name.empty()) lines.Fail("the shader has no name");
    const std::optional<int> main = source.PassIndex(MainPass);
    if (!main) lines.Fail("the shader has no pass Main");
    // Main goes to index 0 and the first pass to its old place: ShadowCaster, Main becomes Main,
    // ShadowCaster. Indices taken before this no longer hold.
    std::swap(source.passes[0], source.passes[*main]);
    for (const ShaderPass& pass : source.passes)
      if (pass.vertex.empty() || pass.fragment.empty()) lines.Fail(Concat("pass ", pass.name, " lacks a stage"));
    return std::move(source);
  }

  std::string Identifier(std::string_view word) const {
    if (!IsIdentifier(word)) lines.Fail(Concat("'", word, "' is no name"));
    return std::string(word);
  }

  // The position of the word becomes the value, so `choices` has to be in the order of the enum.
  template <class Enum>
  Enum Choose(std::string_view word, std::initializer_list<std::string_view> choices) const {
    const auto found = std::ranges::find(choices, word);
    if (found == choices.end()) lines.Fail(Concat("'", word, "' is not known here"));
    return static_cast<Enum>(found - choices.begin());
  }

  DeclarationLines lines;
  ShaderSource source;
  std::vector<std::string*> code;  // where lines go; empty among declarations
  std::size_t firstOfGroup = 0;
  bool passesHaveCode = false;
};

}  // namespace

ShaderSource ShaderSource::Parse(std::string_view text, std::string file) { return Parser(text, file).Run(); }

// The pointer goes into `properties` and holds only until the next property is added.
const ShaderProperty* ShaderSource::Find(PropertyId id) const {
  const auto found = std::ranges::find(properties, id, &ShaderProperty::id);
  return found == properties.end() ? nullptr : &*found;
}

std::optional<int> ShaderSource::PassIndex(std::string_view pass) const {
  const auto found = std::ranges::find(passes, pass, &ShaderPass::name);
  if (found == passes.end()) return std::nullopt;
  return static_cast<int>(found - passes.begin());
}

}  // namespace engine
