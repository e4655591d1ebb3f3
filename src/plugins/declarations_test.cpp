/*
 * Checks the tokenizer and the parser of member declarations by tables of texts and expected
 * results. Each result is first written out as one line of text, so that a failure shows
 * everything that was read.
 */
#include "plugins/declarations.h"

#include <gtest/gtest.h>

#include <string>

#include "plugins/tokens.h"

namespace qz {
namespace {
// Writes each token as its number and text, such as "400<x> ". It uses the tokenizer with shared
// state, which start_parse sets and yylex moves on.
std::string TokensOf(const char* text) {
  std::string tokens;
  start_parse(text);
  for (int32_t token; (token = yylex()) != kTokenEnd;) tokens += std::to_string(token) + "<" + tokenbuf + "> ";
  return tokens;
}

TEST(Tokens, AreThoseOfTheLanguage) {
  // Among the cases are limits of numbers: 2147483648 no longer fits 32 bits with a sign and
  // becomes a real number. In "&o78" the 8 is no octal digit and begins a token of its own.
  struct {
    const char *text, *tokens;
  } cases[] = {
      {"if Const x_1 ' rest", "257<if> 307<Const> 400<x_1> "},
      {"2147483647 2147483648 1.5 2e-3 .5", "401<2147483647> 409<2147483648> 409<1.5> 409<2e-3> 409<.5> "},
      {"&hFfz &o78 &b102 &cff8000 &cff80001 &x",
       "401<&HFf> 400<z> 401<&O7> 401<8> 401<&B10> 401<2> 410<&Cff8000> 602<&Cff80001> 38<> 400<x> "},
      {"\"a\"\"b\" \"\" \"\"\"x\" \"open", "402<a\"b> 402<> 402<\"x> 601<open> "},
      {":= >= <= <> ... .. : > /", "403<> 404<> 405<> 406<> 407<> 408<> 58<> 62<> 47<> "},
      {"#IF #other x", "310<#IF> 35<> 400<x> "},
      {"DatabaseCursor", "400<RecordSet> "},
      {"a // b", "400<a> "},
      {"", ""},
  };
  for (auto& c : cases) EXPECT_EQ(TokensOf(c.text), c.tokens) << c.text;
  // The parser has a tokenizer and buffer of its own, so parsing in between must not disturb the
  // shared one: its next token is still "second".
  start_parse("first second");
  yylex();
  ParsePluginMemberDeclaration("Other(x As Integer)");  // a plug-in asks for a property meanwhile
  yylex();
  EXPECT_STREQ(tokenbuf, "second");
  EXPECT_EQ(numberValue("&HFF"), 255);
  // The last two of eight digits become the top byte: 0000FF01 gives 0x010000FF.
  EXPECT_EQ(numberValue("&C0000FF01"), 0x010000FF);
  EXPECT_EQ(numberValue("-12x"), -12);
  EXPECT_EQ(numberValue("&"), 0);
  EXPECT_TRUE(IsKeyword("PARAMARRAY"));
  EXPECT_FALSE(IsKeyword(""));
}

// Joins name, parameter text, result text and types with bars, and marks a parameter by reference
// with "&". "Open||" thus has neither parameters nor a result.
std::string Described(const char* text) {
  auto member = ParsePluginMemberDeclaration(text);
  if (!member) return "wrong";
  std::string described = std::string(member->signature.name) + "|" + std::string(member->signature.parameterText) +
                          "|" + std::string(member->signature.resultText);
  for (const MethodParameter& each : member->signature.parameters)
    described += "|" + std::string(each.byReference ? "&" : "") + std::string(GetName(each.type).Bytes());
  if (member->extends) described += " extends";
  if (member->assigns) described += " assigns";
  return described;
}

TEST(PluginDeclarations, AreParsed) {
  // Some refusals are easily overlooked: a parameter needs a type, a default is one value and no
  // expression, and a keyword such as End can't be a name.
  struct {
    const char *text, *described;
  } cases[] = {
      {"Open", "Open||"},
      {"Sub Open()", "Open||"},
      {"Function Find(text As String, ByRef at As Integer = -1) As Boolean ' comment",
       "Find|text As String, ByRef at As Integer = -1|Boolean|String|&Integer"},
      {"All(values() As int64) As String()", "All|values() As int64|String()|Int64()"},
      {"Cell(Extends s As String, Assigns v As Object)",
       "Cell|Extends s As String, Assigns v As Object||String|Object extends assigns"},
      {"A(Const x As Double,)", "A|Const x As Double||Double"},
      {"A(Optional x As Integer)", "wrong"},
      {"A(x As Integer = 1 + 2)", "wrong"},
      {"A(x As NoSuchClass)", "wrong"},
      {"A(x As Form)", "wrong"},  // nor these: a plug-in's class can have such a name
      {"A(x As Byte)", "wrong"},
      {"A(x) As Integer", "wrong"},
      {"A(x As Integer", "wrong"},
      {"A() As", "wrong"},
      {"End()", "wrong"},
      {"", "wrong"},
      {nullptr, "wrong"},
  };
  for (auto& c : cases) EXPECT_EQ(Described(c.text), c.described) << (c.text ? c.text : "null");

  // Exactly 32 parameters are accepted, even with a comma behind the last. One more is refused.
  std::string many = "A(";
  for (int i = 0; i < 32; ++i) many += "x As Integer,";
  EXPECT_NE(Described((many + ")").c_str()), "wrong");
  EXPECT_EQ(Described((many + "x As Integer)").c_str()), "wrong");
  // Longer than a token may be. The name would be cut, so the whole declaration is refused.
  EXPECT_EQ(Described(std::string(5000, 'a').c_str()), "wrong");
}
}  // namespace
}  // namespace qz
