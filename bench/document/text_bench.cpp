// What users wait for when they write long texts.
#include "../timing.h"
#include "document/text/glyph_attributes.h"
#include "document/text/installed_fonts.h"
#include "document/text/text.h"

#include <benchmark/benchmark.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace {

constexpr int Lines = 100, LettersOfLine = 100;

// Ten thousand characters
std::wstring LongText()
{
    const std::wstring sentence = L"The quick brown fox jumps over 13 lazy dogs, and they don't even wake up for it! ";
    std::wstring text;
    for (int i = 0; i < Lines * LettersOfLine; ++i)
        text += i % LettersOfLine == LettersOfLine - 1 ? L'\n' : sentence[i % sentence.size()];
    return text;
}

// FreeType loading the outline of each character and handing over its points
double TimeOfOutlines()
{
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    const InstalledFont font = FindInstalledFont(CVX_VornFont::StandardName, false, false);
    if (FT_Init_FreeType(&library) != 0 || FT_New_Face(library, font.file.c_str(), font.index, &face) != 0)
        return NAN;
    const std::wstring characters = LongText();
    std::vector<FT_Vector> points;
    const auto take = [](const FT_Vector* to, void* list) {
        static_cast<std::vector<FT_Vector>*>(list)->push_back(*to);
        return 0;
    };
    const auto take_two = [](const FT_Vector* control, const FT_Vector* to, void* list) {
        static_cast<std::vector<FT_Vector>*>(list)->insert(static_cast<std::vector<FT_Vector>*>(list)->end(),
                                                           {*control, *to});
        return 0;
    };
    const FT_Outline_Funcs functions = {take, take, take_two, nullptr, 0, 0}; // the font has no cubic curves
    const double time = BestOfFive([&] {
        points.clear();
        for (const wchar_t character : characters) {
            FT_Load_Char(face, character, FT_LOAD_NO_SCALE);
            FT_Outline_Decompose(&face->glyph->outline, &functions, &points);
        }
    });
    FT_Done_FreeType(library);
    return time;
}

std::unique_ptr<CVX_VornObjectGroupText> Write()
{
    auto text = std::make_unique<CVX_VornObjectGroupText>();
    for (const wchar_t character : LongText()) {
        auto glyph = std::make_unique<CVX_VornObjectGlyph>(character, TextLayout::Horizontal, CurrentGlyphAttributes);
        glyph->LoadOutline();
        text->InsertGlyphAtCaret(std::move(glyph), nullptr);
    }
    return text;
}

void Report(benchmark::State& state, double time, double outlines)
{
    state.counters["ms"] = time * 1000;
    state.counters["outlines_ms"] = outlines * 1000;
    state.counters["ratio"] = time / outlines;
}

// All letters get another size.
void LayOut(benchmark::State& state)
{
    const auto text = Write();
    double size = 1;
    for (auto _ : state)
        Report(state, BestOfFive([&] { text->SetSize(size += 0.1, true); }), TimeOfOutlines());
}
BENCHMARK(LayOut)->Iterations(1);

// Ten thousand letters are made and laid out one after the other, as when a text is pasted.
void Paste(benchmark::State& state)
{
    for (auto _ : state)
        Report(state, BestOfFive([] { benchmark::DoNotOptimize(Write()); }), TimeOfOutlines());
}
BENCHMARK(Paste)->Iterations(1);

// A letter into the last line
void TypeOneLetter(benchmark::State& state)
{
    const auto text = Write();
    text->SetCaret(text->GetCaret() - 50);
    for (auto _ : state) {
        Report(state, BestOfFive([&] {
                   auto glyph =
                       std::make_unique<CVX_VornObjectGlyph>(L'x', TextLayout::Horizontal, CurrentGlyphAttributes);
                   glyph->LoadOutline();
                   text->InsertGlyphAtCaret(std::move(glyph), nullptr);
               }),
               TimeOfOutlines());
    }
}
BENCHMARK(TypeOneLetter)->Iterations(1);

} // namespace
