/*
 * Runs short PostScript programs and compares what they leave on the operand stack, followed by
 * the number of the error if the run failed, with expected text. Expect hands each program to
 * Outcome, which runs it in a fresh Context under limits for steps and bytes and lets Show write
 * the stack, so no case sees the definitions of another. The memory test drives a Context itself,
 * with more steps but the same bytes. The last two tests call the filters and the calculator
 * functions directly.
 */
#include "formats/postscript/calculator.h"
#include "formats/postscript/context.h"
#include "formats/postscript/filters.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>

using namespace postscript;

namespace {

// Elements of an array go through Show again, so an array that contains itself would recurse
// without end; the case that builds one pops it first. A kind without a case of its own comes out
// as a question mark.
std::string Show(std::span<const Object> objects)
{
    std::string text;
    for (const Object& object : objects) {
        text += text.empty() ? "" : " ";
        switch (object.kind) {
        case Kind::Boolean: text += object.integer ? "true" : "false"; break;
        case Kind::Integer: text += std::to_string(object.integer); break;
        // Adding 0.0 turns a negative zero into a plain one: -0.001 rounds to -0, which would
        // print as -0.00.
        case Kind::Real: text += ToUtf8(Format(L"%.2f", std::round(object.real * 100) / 100 + 0.0)); break;
        case Kind::Name: text += (object.IsExecutable() ? "" : "/") + *object.name; break;
        case Kind::String: text += "(" + std::string(object.GetText()) + ")"; break;
        case Kind::Array: text += "[" + Show(object.As<Array>()->elements) + "]"; break;
        case Kind::Null: text += "null"; break;
        default: text += "?";
        }
    }
    return text;
}

// The stack, and the code of the error that ended the run
std::string Outcome(std::string_view program)
{
    Context context({.steps = 200'000, .bytes = 32 << 20});
    const bool ended = program.starts_with("%!") ? context.Run(program) : context.RunWithoutHeader(program);
    // A run that was given up shows none of its stack, so the endless programs below compare as
    // "!13" however much had piled up.
    const std::string stack = context.IsGivenUp() ? "" : Show(context.operands);
    return ended ? stack : stack + "!" + std::to_string(int(context.error));
}

void Expect(std::initializer_list<std::pair<std::string_view, std::string_view>> cases)
{
    for (const auto& [program, outcome] : cases)
        EXPECT_EQ(Outcome(program), outcome) << program;
}

} // namespace

// Integers too large are capped at 2147483647, and what is no number in its base, such as 2#102,
// stays an executable name. An odd last hex digit is filled up with zero: the 7 becomes 0x70, the
// letter p.
TEST(PostScript, Scanning)
{
    Expect({
        {"16#FF 1.5e2 -.5 +3 2147483648 1.2.3 2#102 0x10", "255 150.00 -0.50 3 2147483647 1.2.3 2#102 16.00"},
        {"/a/b(c(d)\\))% gone\r<</e 1>>/e get", "/a /b (c(d)\\)) 1"},
        {"(C:\\\\) (a\r\n\r\nb) <48 656C6C6F7>", "(C:\\\\) (a\nb) (Hellop)"},
        {"1 } {2 % }\n3}", "1 [2 3]"},
        {"1 > 2", "1!3"},
        {"1 <4G> 2", "1!3"},
        {"1 ]", "!2"},
        {"/x 5 def {//x //DeviceRGB}", "[5 DeviceRGB]"},
        {"<?xpacket begin\n(\n<?xpacket end?>\npop\n%ADOBeginClientInjection: a\n7\n%ADOEndClientInjection: a\n8", "8"},
    });
}

// Lines that look like comments decide what runs: after the trailer nothing does, unless it
// belongs to a document inside this one. An error in the prolog or setup costs just that section,
// but no longer once a page has begun.
TEST(PostScript, CommentsSteerTheRun)
{
    Expect({
        {"%!\n1", "1"},
        {"%!PS\n%PDF-1.4", "!12"},
        {"%!PS\n/DSC_OPDFREAD true def", "!12"},
        {"%!PS-Adobe-3.0\n%%Title: a -> (b {<c>\n%%LanguageLevel: 2\n5 languagelevel", "5 2"},
        {"1\n%%Trailer\n2", "1"},
        {"1\n%%BeginDocument: a\n%%Trailer\n2\n%%EOF\n%%EndDocument\n3\n%%EOF\n4", "1 2 3"},
        {"%%BeginProlog\nadd 1\n%%EndProlog\n2 >\n%%EndSetup\n3", "3"},
        {"%%Page: 1 1\nadd 1\n%%EndSetup\n3", "!3"},
        {"%AI5_BeginPalette\n1\n%AI5_EndPalette\n2", "2"},
        {"%%IncludeResource: procset Own 1 0\n/a 1 def /Own /a get", "1"},
    });
}

// Worked numbers: 2000000000 leaves 2 when divided by 3, so that roll turns 1 2 3 into 2 3 1. A
// shift by 33 acts like one by 1. An interval shares its elements with the whole array, hence the
// 9 in [1 9 3].
TEST(PostScript, Operators)
{
    Expect({
        {"1 (a) add", "1!2"},
        {"pop 1", ""},
        {"1 2 3 3 2000000000 roll 5 copy 9 index 1 index", "2 3 1 3"},
        {"1 2 3 3 -1 roll 2 copy mark 4 counttomark ]", "2 3 1 3 1 [4 1]"},
        {"2147483647 1 add 6 2 div -7 2 idiv -7 2 mod -2.5 round -1 0 atan", "-2147483648 3.00 -3 -1 -2.00 270.00"},
        {"1 0 mod", "!6"},
        {"-8 -1 bitshift 1 33 bitshift true 5 and 1 srand rand", "-4 2 1 41"},
        {"(abc) /abc eq [1] dup eq [1] [1] eq null null eq (ab) (abc) lt", "true true false true true"},
        {"[1 2 3] dup 1 2 getinterval 0 9 put (ab) (xyz) copy", "[1 9 3] (ab)"},
        {"(abc) 2 2 getinterval", "!6"},
        {"(abc) dup 1 [200 65] putinterval 1 get", "200"},
        {"(abcde) (cd) search (ab) (b) anchorsearch", "(e) (cd) (ab) true (ab) false"},
        {"<< /b 2 /a 1 >> {} forall userdict /none get", "/a 1 /b 2 null"},
        {"/s (abc) def s /mo where exch pop /nope load", "(abc) true!7"},
        {"end 1 end", "1!3"},
        {"1.5 9 string cvs true (x) cvs -1 16 (x) cvrs (12ab) cvi {} type",
         "(1.500000) (true) (FFFFFFFF) 12 /arraytype"},
        {"/a [1 2] def a cvx pop a", "1 2"},
        {"2 2 scale 10 20 translate matrix currentmatrix", "[2.00 0.00 0.00 2.00 20.00 40.00]"},
        {"90 rotate 1 0 transform 1 2 [0.05 0 0 0.05 0 0] itransform", "0.00 1.00 20.00 40.00"},
        {"0 0 moveto 10 0 10 10 4 arcto currentpoint", "6.00 0.00 10.00 4.00 10.00 4.00"},
        {"0.5 0.5 0 setrgbcolor save 0 setgray restore currentcmykcolor", "0.00 0.00 1.00 0.50"},
        {"0 1 1 0 setcmykcolor currentrgbcolor 0 0 0 1 setcmykcolor currentcmykcolor",
         "1.00 0.00 0.00 0.00 0.00 0.00 1.00"},
        {"0.25 1 1 sethsbcolor currentrgbcolor currenthsbcolor", "0.50 1.00 0.00 0.25 1.00 1.00"},
        {"7 [/Separation /Gold /DeviceCMYK {0 0 3 -1 roll 0}] setcolorspace 1 setcolor currentrgbcolor",
         "7 1.00 1.00 0.00"},
        {"/R 5 /Own defineresource /R /Own findresource /R /Font findresource", "5 5 null"},
        {"FontDirectory /Times known /setcharwidth load pop 1 dict currentfile eexec D9D66F) 0000 cleartomark 1",
         "false 1"},
        {"/Times findfont 9 scalefont /Encoding get length (a) stringwidth", "256 0.00 0.00"},
        {"/F 1 dict dup /Own 5 put definefont pop /F findfont /Own get FontDirectory /F known", "5 true"},
        {"{currentfile 9 string readline pop (END) eq {exit} if} loop\n) >\nEND\n1", "1"},
    });
}

// In the second case exit leaves the inner loop alone, so the outer one still reaches 2. In the
// fifth, bind has put the built-in add in place before the name is defined anew, so the procedure
// gives 1+2+1 and doesn't call itself.
TEST(PostScript, FailuresTravelToTheNearestLoop)
{
    Expect({
        {"3 -1 1 {} for 0 0.5 1 {} for", "3 2 1 0.00 0.50 1.00"},
        {"1 1 2 {{exit} loop} for 0 {1 add dup 3 eq {exit} if} loop", "1 2 3"},
        {"{(a) 1 add 2} exec 2 {1 quit} repeat", "1"},
        {"{1 1 9 {stop} for} stopped {2} stopped", "1 true 2 false"},
        {"/add {true {add} if 1 //add} bind def 1 2 add", "4"},
        {"/f {/y exch def y} bind def 5 f", "5"},
        {"/a {/a 1 def 2} def a a", "2 1"},
    });
}

TEST(PostScript, NoProgramRunsForEver)
{
    for (const char* program :
         {"{} loop", "{{{} loop} stopped pop} loop", "1 0 0 {pop} for", "/a {a} def a", "/a {/a cvx exec} def a",
          "{9999999 string} loop", "0 0 moveto {1 1 lineto gsave} loop", "1 {count copy} loop"})
        EXPECT_EQ(Outcome(program), "!13") << program;
    // The views in this list point into temporary strings, which live until the call has returned.
    // In the last program a procedure holds itself, and bind must still come to an end.
    Expect({{"2000000000 array", "!6"}, {std::string(100'000, '{'), "!3"}, {"{0} dup dup 0 exch put bind pop", ""}});
}

TEST(PostScript, MemoryThatNothingHoldsIsUsedAgain)
{
    std::string program = "/kept [(abc) 1 2 getinterval] def ";
    // Twenty strings of 4000000 bytes are 80 million, over twice the limit of 32 MiB. Each hangs
    // on a dictionary that refers to itself, so counting references alone would free none of them.
    for (int i = 0; i < 20; ++i)
        program += "1 dict dup dup /self exch put /big 4000000 string put ";
    Context context({.steps = 10'000'000, .bytes = 32 << 20});
    EXPECT_TRUE(context.RunWithoutHeader(program + "kept"));
    EXPECT_EQ(Show(context.operands), "[(bc)]");
}

TEST(PostScript, Filters)
{
    // The 2 copies three bytes, 0xFE repeats the next one 257-254=3 times, and 0x80 ends the data
    // before yz.
    EXPECT_EQ(Decode(Filter::RunLength, "\2abc\xFEx\x80\1yz", 99), "abcxxx");
    EXPECT_EQ(Decode(Filter::Ascii85, "zz\n87cURDZ~>", 99), std::string(8, '\0') + "Hello");
    EXPECT_EQ(Decode(Filter::Lzw, "\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01", 99), "-----A---B");
    // The data stop before the end of the stream and its checksum, and what was unpacked so far
    // still counts.
    EXPECT_EQ(Decode(Filter::Flate, "\x78\x9C\x4B\x4C\x4A\x06", 99), "abc");
    EXPECT_EQ(Decode(Filter::Unknown, "abc", 99), std::nullopt);
}

TEST(PostScript, CalculatorFunctions)
{
    const double tint[] = {1};
    EXPECT_EQ(RunCalculatorFunction(" { dup 0.5 mul 0 }\n", tint), (std::vector<double>{1, 0.5, 0}));
    // With one input, add lacks its second operand.
    EXPECT_EQ(RunCalculatorFunction("{ add }", tint), std::nullopt);
    EXPECT_EQ(RunCalculatorFunction("{ {} loop }", tint), std::nullopt);
}
