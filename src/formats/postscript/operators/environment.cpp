// What a printer has around the language: resources, files, fonts, a device. There is enough of each for prologs to run
// to their end. No text is drawn, and no file that a program names is opened, written or run.
#include "formats/postscript/filters.h"
#include "formats/postscript/images.h"
#include "formats/postscript/operators/operators.h"

namespace postscript {

namespace {

// Resources

Dict* MakeCategory(Context& context)
{
    static constexpr std::pair<std::string_view, std::string_view> procedures[] = {
        {"DefineResource", "defineresource"}, {"UndefineResource", "undefineresource"},
        {"FindResource", "findresource"},     {"ResourceStatus", "resourcestatus"},
        {"ResourceForAll", "resourceforall"},
    };
    Heap& heap = context.heap;
    Dict* category = heap.Make<Dict>();
    for (const auto& [key, action] : procedures)
        heap.Put(*category, key, context.NewProcedure({heap.Get(*context.standard.system, action)}));
    heap.Put(*category, "Category", heap.Intern(""));
    heap.Put(*category, "InstanceType", heap.Intern(""));
    heap.Put(*category, "ResourceFileName", context.NewProcedure());
    return category;
}

// What prologs define the character maps of composite fonts with. The entries of a map are dropped.
Dict* MakeCidProcedures(Context& context)
{
    Heap& heap = context.heap;
    Dict* procedures = heap.Make<Dict>();
    const auto define = [&](const std::string& name, std::initializer_list<std::string_view> actions) {
        std::vector<Object> elements;
        for (const std::string_view action : actions)
            elements.emplace_back(heap.Intern(action), true);
        heap.Put(*procedures, name, context.NewProcedure(std::move(elements)));
    };
    define("begincmap", {});
    define("endcmap", {});
    define("usecmap", {"pop"});
    define("usefont", {"pop"});
    for (const std::string list :
         {"codespacerange", "bfchar", "bfrange", "cidchar", "cidrange", "notdefchar", "notdefrange"}) {
        define("begin" + list, {"pop", "mark"});
        define("end" + list, {"cleartomark"});
    }
    return procedures;
}

// Most programs never ask for one.
void BuildCategories(Context& context)
{
    Dict& categories = *context.standard.categories;
    for (const std::string_view name :
         {"Category",     "Font",        "CIDFont",          "CMap",         "FontSet",      "Encoding",
          "Form",         "Pattern",     "ProcSet",          "ColorSpace",   "Halftone",     "ColorRendering",
          "IdiomSet",     "InkParams",   "TrapParams",       "OutputDevice", "Localization", "PDL",
          "HWOptions",    "Filter",      "ColorSpaceFamily", "Emulator",     "IODevice",     "ColorRenderingType",
          "FMapType",     "FontType",    "FormType",         "HalftoneType", "ImageType",    "PatternType",
          "FunctionType", "ShadingType", "TrappingType"})
        context.heap.Put(categories, name, MakeCategory(context));
    context.heap.Put(*context.heap.Get(categories, "Category").As<Dict>(), "Generic", MakeCategory(context));
    context.heap.Put(*context.heap.Get(categories, "ProcSet").As<Dict>(), "CIDInit", MakeCidProcedures(context));
}

Dict* FindCategory(Context& context, const Object& name)
{
    if (context.standard.categories->entries.empty())
        BuildCategories(context);
    const Object* found = context.standard.categories->Find(KeyOf(context, name));
    return found ? found->As<Dict>() : nullptr;
}

bool FindResource(Context& context)
{
    Object key, name;
    if (!context.Pop(name) || !context.Pop(key))
        return false;
    Dict* category = FindCategory(context, name);
    const Object* instance = category ? category->Find(KeyOf(context, key)) : nullptr;
    return context.Push(instance ? *instance : Object());
}

bool DefineResource(Context& context)
{
    Object key, instance, name;
    if (!context.Pop(name) || !context.Pop(instance) || !context.Pop(key))
        return false;
    if (!FindCategory(context, name))
        context.heap.Put(*context.standard.categories, KeyOf(context, name), MakeCategory(context));
    if (Dict* category = FindCategory(context, name))
        context.heap.Put(*category, KeyOf(context, key), instance);
    return context.Push(instance);
}

bool UndefineResource(Context& context)
{
    Object key, name;
    if (!context.Pop(name) || !context.Pop(key))
        return false;
    if (Dict* category = FindCategory(context, name))
        category->entries.erase(KeyOf(context, key));
    return true;
}

// Files

bool CurrentFile(Context& context)
{
    if (context.data_file)
        return context.Push(context.data_file);
    File* file = context.heap.Make<File>();
    file->is_program = true;
    return context.Push(file);
}

// Takes what the filter has to know. The source comes below that.
FilterStep PopFilterStep(Context& context, const Object& name, Object& source)
{
    FilterStep step = FilterNamed(TextOf(context, name));
    const auto pop = [&] { return !context.operands.empty() && context.Pop(source); };
    if (Dict* parameters = source.As<Dict>()) {
        const auto get = [&](const char* key, int32_t usual) {
            const Object value = context.heap.Get(*parameters, key);
            return value.kind == Kind::Null ? usual : value.GetInt();
        };
        step.predictor = get("Predictor", 1);
        step.colors = std::clamp(get("Colors", 1), 1, 32);
        step.bits = std::clamp(get("BitsPerComponent", 8), 1, 16);
        step.columns = step.fax_columns = get("Columns", step.filter == Filter::Fax ? 1728 : 1);
        step.fax_kind = get("K", 0);
        step.fax_rows = get("Rows", 0);
        step.is_black_1 = get("BlackIs1", 0) != 0;
        step.aligns_rows = get("EncodedByteAlign", 0) != 0;
        step.end_count = get("EODCount", 0);
        step.end_mark = context.heap.Get(*parameters, "EODString").GetText();
        pop();
    } else if (step.filter == Filter::SubFile && source.kind == Kind::String) {
        step.end_mark = source.GetText();
        step.end_count = pop() ? source.GetInt() : 0;
        pop();
    }
    return step;
}

// A string or what a procedure gives may be filtered too.
File* MakeSourceFile(Context& context, const Object& source)
{
    File* file = context.heap.Make<File>();
    file->unpacked = ReadSource(context, source, SIZE_MAX);
    file->window = file->unpacked;
    context.heap.CountGrowth(file->unpacked.size());
    return file;
}

bool AddFilter(Context& context)
{
    constexpr size_t longest_chain = 16;
    Object source, name;
    if (!context.Pop(name) || !context.Pop(source))
        return false;
    const FilterStep step = PopFilterStep(context, name, source);
    File* file = source.As<File>();
    if (!file && (source.kind == Kind::String || source.IsProcedure()))
        file = MakeSourceFile(context, source);
    if (!file || file->filters.size() >= longest_chain)
        return context.Push(source);
    if (file != context.data_file) {
        File* filtered = context.heap.Make<File>();
        filtered->source = file;
        filtered->filters = file->filters;
        filtered->is_program = file->is_program;
        filtered->window = file->window.substr(std::min(file->consumed, file->window.size()));
        file = filtered;
    }
    file->filters.push_back(step);
    return context.Push(file);
}

template<bool is_hex>
bool ReadString(Context& context)
{
    Object source, target;
    if (!context.Pop(target, Kind::String) || !context.Pop(source, Kind::File))
        return context.Fail(Error::TooFewOperands);
    File& file = *source.As<File>();
    String& string = *target.As<String>();
    const std::string bytes = &file == context.data_file ? std::string(file.ReadBytes(target.Length()))
                                                         : ReadFile(context, file, target.Length(), is_hex);
    string.SetText(bytes);
    return context.Push(context.heap.Make<String>(string, 0, bytes.size()), std::ssize(bytes) == target.Length());
}

bool ReadByte(Context& context)
{
    Object source;
    if (!context.Pop(source, Kind::File))
        return false;
    const std::string byte = ReadFile(context, *source.As<File>(), 1);
    return byte.empty() ? context.Push(false) : context.Push(int32_t(uint8_t(byte[0])), true);
}

// Of a string: the first object in it, and what follows that
bool TakeToken(Context& context)
{
    Object source;
    if (!context.Pop(source))
        return false;
    if (String* text = source.As<String>()) {
        const std::string copy(text->View());
        CVX_PostscriptScanner scanner(context);
        scanner.SetInput(copy);
        std::optional<Object> object = scanner.NextToken();
        if (!object || !context.Spend(copy.size() / 16))
            return context.Push(false);
        if (const std::string_view word = object->GetText(); word == "true" || word == "false")
            object = word == "true"; // it would run as soon as somebody asks for it
        return context.Push(context.NewString(scanner.GetRest()), *object, true);
    }
    const File* file = source.As<File>();
    const std::optional<Object> object =
        file && file->is_program && file->filters.empty() ? context.scanner.NextToken() : std::nullopt;
    return object ? context.Push(*object, true) : context.Push(false);
}

// Prologs read lines until they meet the one that ends a picture's data.
bool ReadLine(Context& context)
{
    Object source;
    if (!context.Discard(1) || !context.Pop(source))
        return false;
    const File* file = source.As<File>();
    if (!file || !file->is_program || !file->filters.empty())
        return context.Push(context.NewString(""), true);
    context.scanner.GetData(); // behind the token that asked for it
    String* line = context.NewString(context.scanner.ReadLine());
    return context.Push(line, !context.scanner.IsAtEnd());
}

// Data that no operator has read must not be taken for the program.
bool FlushFile(Context& context)
{
    Object source;
    if (!context.Pop(source))
        return false;
    if (File* file = source.As<File>(); file && file->is_program && !file->filters.empty())
        Unpack(context, *file);
    return true;
}

bool Status(Context& context)
{
    Object source;
    if (!context.Pop(source))
        return false;
    const File* file = source.As<File>();
    return context.Push(file && (file->is_program || file->consumed < file->window.size()));
}

// Fonts

Array* MakeFontMatrix(Context& context)
{
    return context.NewArray({0.001, 0.0, 0.0, 0.001, 0.0, 0.0});
}

Array* GetStandardEncoding(Context& context)
{
    if (!context.standard_encoding)
        context.standard_encoding = context.NewArray(std::vector<Object>(256, context.heap.Intern(".notdef")));
    return context.standard_encoding;
}

Dict* MakeFont(Context& context, const Object& name)
{
    Heap& heap = context.heap;
    Dict* font = heap.Make<Dict>();
    heap.Put(*font, "FontName", KeyOf(context, name));
    heap.Put(*font, "FontType", 1);
    heap.Put(*font, "FontMatrix", MakeFontMatrix(context));
    heap.Put(*font, "FontBBox", context.NewArray({0, 0, 1000, 1000}));
    heap.Put(*font, "Encoding", GetStandardEncoding(context));
    heap.Put(*font, "CharStrings", heap.Make<Dict>());
    context.Spend(20);
    return font;
}

bool FindFont(Context& context)
{
    Object name;
    if (!context.Pop(name))
        return false;
    const Object* defined = context.standard.global_fonts->Find(KeyOf(context, name));
    return context.Push(defined ? *defined : MakeFont(context, name));
}

bool PushAsFont(Context& context, const Object& font)
{
    return context.Push(font.kind == Kind::Dict ? font : MakeFont(context, Object()));
}

bool TransformFont(Context& context)
{
    Object font;
    return context.Discard(1) && context.Pop(font) && PushAsFont(context, font);
}

// Illustrator adds letters to a font while it writes texts.
bool DefineFont(Context& context)
{
    Object font, name;
    if (!context.Pop(font) || !context.Pop(name) || !PushAsFont(context, font))
        return false;
    context.heap.Put(*context.standard.global_fonts, KeyOf(context, name), context.operands.back());
    return true;
}

bool SetCacheLimit(Context& context)
{
    Object limit;
    if (!context.Pop(limit))
        return false;
    context.cache_limit = limit.GetInt();
    return true;
}

// The enciphered part of a font, which defines it. Zeros and this word follow it.
bool SkipFontProgram(Context& context)
{
    constexpr std::string_view last = "cleartomark";
    const size_t end = context.scanner.GetData().find(last);
    if (end != std::string_view::npos)
        context.scanner.SkipData(end + last.size());
    return context.Discard(2); // the file and the font
}

// Memory

bool SetGlobal(Context& context)
{
    Object mode;
    if (!context.Pop(mode, Kind::Boolean))
        return false;
    context.global_allocation = mode.integer;
    return true;
}

} // namespace

OperatorTable ResourceOperators()
{
    static constexpr Operator table[] = {
        {"findresource", FindResource},
        {"defineresource", DefineResource},
        {"undefineresource", UndefineResource},
        {"resourcestatus", [](Context& c) { return c.Discard(2) && c.Push(false); }},
        {"resourceforall", Takes<4>},
    };
    return table;
}

OperatorTable FileOperators()
{
    static constexpr Operator table[] = {
        {"file", [](Context& c) { return c.Discard(2) && c.Push(c.heap.Make<File>()); }},
        {"currentfile", CurrentFile},
        {"filter", AddFilter},
        {"status", Status},
        {"read", ReadByte},
        {"token", TakeToken},
        {"readstring", ReadString<false>},
        {"readline", ReadLine},
        {"readhexstring", ReadString<true>},
        {"write", Takes<2>},
        {"writestring", Takes<2>},
        {"writehexstring", Takes<2>},
        {"bytesavailable", [](Context& c) { return c.Discard(1) && c.Push(0); }},
        {"fileposition", [](Context& c) { return c.Discard(1) && c.Push(0); }},
        {"flushfile", FlushFile},
        {"closefile", FlushFile},
        {"resetfile", Takes<1>},
        {"run", Takes<1>},
        {"print", Takes<1>},
        {"echo", Takes<1>},
        {"flush", Takes<0>},
        {"=", Takes<0>},
        {"==", Takes<0>},
        {"stack", Takes<0>},
        {"pstack", Takes<0>},
    };
    return table;
}

// Texts aren't drawn.
template<int count>
bool Shows(Context& context)
{
    context.has_texts = true;
    return context.Discard(count);
}

OperatorTable FontOperators()
{
    static constexpr Operator table[] = {
        {"eexec", SkipFontProgram},
        {"findfont", FindFont},
        {"scalefont", TransformFont},
        {"makefont", TransformFont},
        {"definefont", DefineFont},
        {"currentfont", [](Context& c) { return c.Push(Object()); }},
        {"setfont", Takes<1>},
        {"selectfont", Takes<2>},
        {"show", Shows<1>},
        {"stringwidth", [](Context& c) { return c.Discard(1) && c.Push(0.0, 0.0); }},
        {"ashow", Shows<3>},
        {"widthshow", Shows<4>},
        {"awidthshow", Shows<6>},
        {"kshow", Shows<2>},
        {"cshow", Shows<2>},
        {"charpath", Takes<2>},
        {"xshow", Shows<2>},
        {"xyshow", Shows<2>},
        {"yshow", Shows<2>},
        {"setcharwidth", Takes<2>},
        {"setcachedevice", Takes<6>},
        {"setcachedevice2", Takes<10>},
        {"setcacheparams", Takes<4>},
        {"setcachelimit", SetCacheLimit},
        {"cachestatus", [](Context& c) { return c.Push(1000, 10000, 1101, 11001, 1202, 12002, c.cache_limit); }},
        {"fontmatrixkludge", [](Context& c) { return c.Push(MakeFontMatrix(c)); }},
        {"StandardEncoding", [](Context& c) { return c.Push(GetStandardEncoding(c)); }},
        {"FontDirectory", [](Context& c) { return c.Push(c.standard.global_fonts); }},
        {"GlobalFontDirectory", [](Context& c) { return c.Push(c.standard.global_fonts); }},
        {"SharedFontDirectory", [](Context& c) { return c.Push(c.standard.global_fonts); }},
    };
    return table;
}

OperatorTable DeviceOperators()
{
    static constexpr Operator table[] = {
        {"setuserparams", TakesOne<Kind::Dict>},
        {"setpagedevice", TakesOne<Kind::Dict>},
        {"currentpagedevice", [](Context& c) { return c.Push(c.standard.page_device); }},
        {"currentsystemparams", [](Context& c) { return c.Push(c.heap.Make<Dict>()); }},
        {"showpage", Takes<0>},
        {"copypage", Takes<0>},
        {"erasepage", Takes<0>},
        {"nulldevice", Takes<0>},
        {"annotatepage", Takes<0>},
        {"execform", Takes<0>},
        {"banddevice", Takes<4>},
        {"framedevice", Takes<4>},
        {"renderbands", Takes<1>},
        {"save", [](Context& c) { return c.Push(c.heap.Make<Save>()) && SaveState(c); }},
        {"restore", [](Context& c) { return TakesOne<Kind::Save>(c) && RestoreState(c); }}, // definitions stay
        {"vmstatus", [](Context& c) { return c.Push(0, 0, 1); }},
        {"setglobal", SetGlobal},
        {"currentglobal", [](Context& c) { return c.Push(c.global_allocation); }},
        {"usertime", [](Context& c) { return c.Push(0); }},
        {"version", [](Context& c) { return c.Push(c.NewString("1.0")); }},
    };
    return table;
}

} // namespace postscript
