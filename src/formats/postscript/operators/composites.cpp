// The operand stack, arrays, strings and dictionaries.
#include "formats/postscript/operators/operators.h"

#include <algorithm>
#include <cstring>

namespace postscript {

// Other composites are passed on by reference, but a graphics state gets a copy of its own, so
// that changing one doesn't change the other. When Spend refuses, the original itself is returned.
Object Share(Context& context, const Object& object)
{
    const GState* saved = object.As<GState>();
    return saved && context.Spend(saved->state.path.nodes.size()) ? context.heap.Make<GState>(saved->state) : object;
}

// Costs one unit for 16 bytes, and gives an empty text when Spend refuses.
std::string_view TextOf(Context& context, const Object& object)
{
    const std::string_view text = object.GetText();
    return context.Spend(text.size() / 16) ? text : std::string_view();
}

// A name is interned already and serves as it is. Other kinds go by their text, so the string
// (abc) and the name /abc are the same key.
Name KeyOf(Context& context, const Object& object)
{
    return object.kind == Kind::Name ? object.name : context.heap.Intern(TextOf(context, object));
}

namespace {

constexpr int32_t LongestArray = 1 << 20, LongestString = 1 << 24;

// The stack. Counts that reach below its bottom do nothing.

bool Pop(Context& context)
{
    return !context.operands.empty() && context.Discard(1);
}

bool Exch(Context& context)
{
    Object a, b;
    return context.Pop(b) && context.Pop(a) && context.Push(b, a);
}

bool Dup(Context& context)
{
    // The operand comes off and goes back together with its twin, so an empty stack fails at the
    // pop.
    Object top;
    return context.Pop(top) && context.Push(top, Share(context, top));
}

bool Index(Context& context)
{
    Object operand;
    if (!context.PopNumber(operand))
        return false;
    const int32_t depth = operand.GetInt();
    // The depth counts from the top once the operand itself is gone, so 0 is the topmost object.
    if (depth >= 0 && depth < std::ssize(context.operands))
        context.Push(Share(context, context.operands.rbegin()[depth]));
    return true;
}

bool Roll(Context& context)
{
    Object size, turns;
    if (!context.PopNumber(turns) || !context.PopNumber(size))
        return false;
    const int32_t count = size.GetInt();
    if (count <= 0 || count > std::ssize(context.operands))
        return true;
    const auto end = context.operands.end();
    // Brings any number of turns into 0 to count - 1, since % keeps the sign. For a b c with count
    // 3 and turns -1 this is 2, so the rotation starts at b and leaves b c a; with turns 1 it
    // leaves c a b.
    std::rotate(end - count, end - (turns.GetInt() % count + count) % count, end);
    return context.Spend(count / 4);
}

// The distance from the top to the nearest mark. Without a mark the search runs to the bottom, and
// the result is the size of the whole stack.
int32_t CountToMark(Context& context)
{
    const auto top = context.operands.rbegin();
    const auto mark = std::find_if(top, context.operands.rend(), [](const Object& o) { return o.kind == Kind::Mark; });
    context.Spend((mark - top) / 4);
    return static_cast<int32_t>(mark - top);
}

bool ClearToMark(Context& context)
{
    // The extra 1 removes the mark: of 5 operands with 2 above the mark, 2 stay. Without a mark
    // the sum is -1, and the maximum makes that an empty stack.
    context.operands.resize(std::max<ptrdiff_t>(0, std::ssize(context.operands) - CountToMark(context) - 1));
    return true;
}

// Elements

bool IsSequence(const Object& object)
{
    return object.kind == Kind::Array || object.kind == Kind::String;
}

// Takes an array or a string and a range that the caller has checked. The result is a new object
// over the same elements, so writes through it show in the whole, but its attributes start from
// their defaults and aren't taken from the sequence.
Object IntervalOf(Context& context, const Object& sequence, int32_t index, int32_t count)
{
    if (Array* array = sequence.As<Array>())
        return context.heap.Make<Array>(*array, index, count);
    return context.heap.Make<String>(*sequence.As<String>(), index, count);
}

Dict* FindDictionaryByName(Context& context, std::string_view name)
{
    context.Spend(context.dictionaries.size() / 8);
    // The search goes from the bottom of the dictionary stack up, so of two dictionaries with one
    // name the lower is found.
    const auto found = std::ranges::find(context.dictionaries, name, &Dict::name);
    return found == context.dictionaries.end() ? nullptr : *found;
}

bool GetElement(Context& context, const Object& container, const Object& key, Object& out)
{
    if (IsSequence(container)) {
        // The key may be of any kind, as GetInt makes a number of it: the string (3) works as 3,
        // and a key without a number as 0.
        const int32_t index = key.GetInt();
        if (index < 0 || index >= container.Length())
            return context.Fail(Error::OutOfRange);
        const Array* array = container.As<Array>();
        // Going through uint8_t makes the byte 0xFF come out as 255 where char is signed, instead
        // of -1.
        out = array ? array->elements[index] : Object(int32_t(uint8_t(container.As<String>()->Data()[index])));
        return true;
    }
    // A name stands for the dictionary on the stack that bears it, and fails when there is none. A
    // null container isn't a failure: whatever the key, its element is null, like that of a key
    // missing from a dictionary.
    Dict* dict = container.kind == Kind::Name ? FindDictionaryByName(context, *container.name) : container.As<Dict>();
    if (!dict && container.kind != Kind::Null)
        return context.Fail(Error::WrongKind);
    const Object* value = dict ? dict->Find(KeyOf(context, key)) : nullptr;
    out = value ? *value : Object();
    return true;
}

bool PutElement(Context& context, const Object& container, const Object& key, const Object& value)
{
    if (Dict* dict = container.As<Dict>()) {
        context.heap.Put(*dict, KeyOf(context, key), value);
        return true;
    }
    // Writing into null does nothing and succeeds, which matches reading from it.
    if (!IsSequence(container))
        return container.kind == Kind::Null || context.Fail(Error::WrongKind);
    const int32_t index = key.GetInt();
    if (index < 0 || index >= container.Length())
        return context.Fail(Error::OutOfRange);
    // The elements are those of the whole when this is an interval. A string keeps the low 8 bits
    // of the number, so 300 is stored as 44.
    if (Array* array = container.As<Array>())
        array->elements[index] = value;
    else
        container.As<String>()->Data()[index] = static_cast<char>(value.GetInt());
    return true;
}

bool Get(Context& context)
{
    Object container, key, value;
    return context.Pop(key) && context.Pop(container) && GetElement(context, container, key, value) &&
           context.Push(value);
}

bool Put(Context& context)
{
    Object container, key, value;
    return context.Pop(value) && context.Pop(key) && context.Pop(container) &&
           PutElement(context, container, key, value);
}

bool GetInterval(Context& context)
{
    Object container, first, size;
    if (!context.Pop(size) || !context.Pop(first) || !context.Pop(container))
        return false;
    if (!IsSequence(container))
        return context.Fail(Error::WrongKind);
    const int32_t index = first.GetInt(), count = size.GetInt();
    // The sum needs 64 bits, as two large operands would overflow 32.
    if (index < 0 || int64_t(index) + count > container.Length())
        return context.Fail(Error::OutOfRange);
    // A count below 1 gives an empty interval. It is cut at 0 because the index may then lie past
    // the end: index 7 with count -2 passes the check for a length of 5.
    return context.Push(IntervalOf(context, container, count > 0 ? index : 0, std::max(count, 0)));
}

bool PutInterval(Context& context)
{
    Object target, first, source, element;
    if (!context.Pop(source) || !context.Pop(first) || !context.Pop(target))
        return false;
    const int32_t index = first.GetInt(), count = source.Length();
    // Going through single elements lets the kinds differ: bytes of a string become integers in an
    // array, and integers of an array become bytes in a string.
    for (int32_t i = 0; i < count && context.Spend(1); ++i) {
        if (GetElement(context, source, i, element))
            PutElement(context, target, Truncate(double(index) + i), element);
    }
    return true;
}

bool CopyOperands(Context& context, int32_t count)
{
    if (count < 0 || count > std::ssize(context.operands))
        return true;
    // Each push moves the end up by one, so the same offset names the next operand to copy. For a
    // b and count 2 it is first a, then b, leaving a b a b.
    for (int32_t i = 0; i < count; ++i)
        context.Push(Share(context, context.operands.end()[-count]));
    return context.Spend(count);
}

bool Copy(Context& context)
{
    Object source, target;
    if (!context.Pop(target))
        return false;
    // An integer on top asks for copies of that many operands. Anything else is the target, with a
    // source of the same kind below it.
    if (target.kind == Kind::Integer)
        return CopyOperands(context, target.integer);
    if (!context.Pop(source) || source.kind != target.kind || !context.Spend(source.Length()))
        return false;
    if (Dict* dict = source.As<Dict>()) {
        // Source and target may be one dictionary. The keys then all exist already, so Put inserts
        // nothing and the iteration stays valid.
        for (const auto& [key, value] : dict->entries)
            context.heap.Put(*target.As<Dict>(), key, value);
        return context.Push(target);
    }
    if (GState* saved = source.As<GState>()) {
        target.As<GState>()->state = saved->state;
        context.heap.CountGrowth(saved->Bytes());
        return context.Push(target);
    }
    const int32_t count = source.Length();
    if (!IsSequence(source) || count > target.Length())
        return false;
    // Both may be overlapping intervals of one string, which memcpy wouldn't allow.
    if (source.kind == Kind::String)
        std::memmove(target.As<String>()->Data(), source.As<String>()->Data(), count);
    for (int32_t i = 0; source.kind == Kind::Array && i < count; ++i)
        target.As<Array>()->elements[i] = Share(context, source.As<Array>()->elements[i]);
    // The result covers just what was written: 3 elements copied into an array of 10 give an
    // interval of 3, over the target's own storage.
    return context.Push(IntervalOf(context, target, 0, count));
}

bool Length(Context& context)
{
    Object operand;
    return context.Pop(operand) && context.Push(operand.Length());
}

// Arrays and strings

bool MakeArray(Context& context)
{
    Object size;
    if (!context.Pop(size))
        return false;
    // Checked before the vector is built, so that a huge size can't exhaust memory. The largest
    // array has 1048576 elements, and new ones are null.
    if (size.GetInt() < 0 || size.GetInt() > LongestArray)
        return context.Fail(Error::OutOfRange);
    return context.Spend(size.GetInt() / 4) && context.Push(context.NewArray(std::vector<Object>(size.GetInt())));
}

bool MakeString(Context& context)
{
    Object size;
    if (!context.Pop(size, Kind::Integer))
        return false;
    if (size.integer < 0 || size.integer > LongestString)
        return context.Fail(Error::OutOfRange);
    // The string starts out filled with zero bytes, and GetText stops at the first of these, so
    // its text is empty until something is written.
    return context.Spend(size.integer / 64) && context.Push(context.heap.Make<String>(std::string(size.integer, '\0')));
}

bool Aload(Context& context)
{
    Object array;
    if (!context.Pop(array, Kind::Array))
        return false;
    const std::span<Object> elements = array.As<Array>()->elements;
    // The elements go on from first to last, with the array itself on top of them.
    context.operands.insert(context.operands.end(), elements.begin(), elements.end());
    return context.Push(array) && context.Spend(elements.size());
}

bool Astore(Context& context)
{
    Object array;
    if (!context.Pop(array, Kind::Array))
        return false;
    // The top operand belongs to the last element, so filling runs backwards: 1 2 3 and an array
    // of three give [1 2 3]. The array is changed in place, and when the stack runs out early, the
    // elements already written stay so.
    for (int32_t i = array.Length(); i-- > 0;) {
        if (!context.Pop(array.As<Array>()->elements[i]))
            return false;
    }
    return context.Push(array);
}

bool SetPacking(Context& context)
{
    Object mode;
    // An empty stack is let through and leaves the mode as it was.
    if (context.operands.empty())
        return true;
    if (!context.Pop(mode, Kind::Boolean))
        return false;
    context.packing = mode.integer;
    return true;
}

template<bool anchored>
bool Search(Context& context)
{
    Object string, seek;
    if (!context.Pop(seek) || !context.Pop(string))
        return false;
    const std::string_view text = TextOf(context, string), wanted = TextOf(context, seek);
    // A plain search can compare the whole pattern at each position, so its cost is the product of
    // both lengths. The anchored one looks at the start alone and isn't charged here.
    if (!anchored && !context.Spend(text.size() * wanted.size() / 64))
        return false;
    const size_t at = !anchored ? text.find(wanted) : text.starts_with(wanted) ? 0 : text.npos;
    if (at == text.npos)
        return context.Push(string, false);
    // The rest goes on first, then the match, then for a plain search what came before it, and
    // true on top. Searching (abcd) for (bc) leaves (d) (bc) (a) true.
    context.Push(context.NewString(text.substr(at + wanted.size())), context.NewString(wanted));
    if (!anchored)
        context.Push(context.NewString(text.substr(0, at)));
    return context.Push(true);
}

// Dictionaries

bool MakeDict(Context& context)
{
    Object capacity;
    // A capacity must be given but isn't used, since the entries grow as needed.
    return context.PopNumber(capacity) && context.Push(context.heap.Make<Dict>());
}

bool MaxLength(Context& context)
{
    Object dict;
    // Having no fixed capacity, a dictionary answers with the number of its entries.
    return context.Pop(dict, Kind::Dict) && context.Push(dict.Length());
}

bool Begin(Context& context)
{
    Object dict;
    if (!context.Pop(dict))
        return false;
    // Something executable in place of a dictionary is run first, and what it leaves on top is
    // taken instead.
    if (dict.kind != Kind::Dict && dict.IsExecutable()) {
        context.Execute(dict);
        if (!context.Pop(dict))
            return false;
    }
    if (dict.kind != Kind::Dict)
        return context.Fail(Error::WrongKind);
    context.dictionaries.push_back(dict.As<Dict>());
    return true;
}

bool End(Context& context)
{
    // The three lowest dictionaries can't be removed, so code that uses the back of this stack
    // finds one there.
    if (context.dictionaries.size() <= 3)
        return context.Fail(Error::TooFewOperands);
    context.dictionaries.pop_back();
    return true;
}

bool Def(Context& context)
{
    Object key, value;
    if (!context.Pop(value) || !context.Pop(key))
        return false;
    // Numbers and literal names may be keys; an executable name is refused, as are strings.
    if (!key.IsNumber() && (key.kind != Kind::Name || key.IsExecutable()))
        return context.Fail(Error::WrongKind);
    context.heap.Put(*context.dictionaries.back(), KeyOf(context, key), value);
    return true;
}

bool Load(Context& context)
{
    Object key;
    if (!context.Pop(key))
        return false;
    const Object* value = context.Find(KeyOf(context, key));
    return value ? context.Push(*value) : context.Fail(Error::Undefined);
}

bool Store(Context& context)
{
    Object key, value;
    if (!context.Pop(value) || !context.Pop(key))
        return false;
    Dict* dict = context.dictionaries.back();
    // The current dictionary is the fallback for a key that isn't defined yet. This relies on
    // FindExactly changing the pointer just when it finds the key.
    context.FindExactly(KeyOf(context, key), &dict);
    return PutElement(context, dict, key, value);
}

bool Known(Context& context)
{
    Object dict, key;
    if (!context.Pop(key) || !context.Pop(dict))
        return false;
    // A null in place of the dictionary holds no keys and answers false, while other kinds fail.
    if (dict.kind != Kind::Dict)
        return dict.kind == Kind::Null ? context.Push(false) : context.Fail(Error::WrongKind);
    return context.Push(dict.As<Dict>()->Find(KeyOf(context, key)) != nullptr);
}

bool Where(Context& context)
{
    Object key;
    Dict* dict = nullptr;
    return context.Pop(key) &&
           (context.Find(KeyOf(context, key), &dict) ? context.Push(dict, true) : context.Push(false));
}

bool DictStack(Context& context)
{
    Object array;
    if (!context.Pop(array, Kind::Array))
        return false;
    const auto count = static_cast<int32_t>(context.dictionaries.size());
    // Element 0 gets the bottom of the dictionary stack. The minimum keeps the copy within a short
    // array.
    std::copy_n(context.dictionaries.begin(), std::min(count, array.Length()), array.As<Array>()->elements.begin());
    return context.Spend(count) && (count > array.Length() || context.Push(IntervalOf(context, array, 0, count)));
}

} // namespace

OperatorTable StackOperators()
{
    // Operator objects hold the address of their row, so the table has to be static to outlive
    // this call.
    static constexpr Operator table[] = {
        {"pop", Pop},
        {"exch", Exch},
        {"dup", Dup},
        {"index", Index},
        {"roll", Roll},
        {"clear", [](Context& c) { return c.Discard(int(c.operands.size())); }},
        {"count", [](Context& c) { return c.Push(int32_t(c.operands.size())); }},
        {"mark", [](Context& c) { return c.Push(Bracket::OpenArray); }},
        {"cleartomark", ClearToMark},
        {"counttomark", [](Context& c) { return c.Push(CountToMark(c)); }},
        {"gcheck", [](Context& c) { return c.Discard(1) && c.Push(true); }},
    };
    return table;
}

OperatorTable CompositeOperators()
{
    static constexpr Operator table[] = {
        {"copy", Copy},
        {"length", Length},
        {"get", Get},
        {"put", Put},
        {"getinterval", GetInterval},
        {"putinterval", PutInterval},
        {"array", MakeArray},
        {"aload", Aload},
        {"astore", Astore},
        {"setpacking", SetPacking},
        {"currentpacking", [](Context& c) { return c.Push(c.packing); }},
        {"string", MakeString},
        {"search", Search<false>},
        {"anchorsearch", Search<true>},
    };
    return table;
}

OperatorTable DictionaryOperators()
{
    // Some names share one dictionary: systemdict and statusdict, globaldict and shareddict,
    // errordict and $error. A definition made through one shows through the other. The operand of
    // internaldict is dropped unread.
    static constexpr Operator table[] = {
        {"dict", MakeDict},
        {"maxlength", MaxLength},
        {"begin", Begin},
        {"end", End},
        {"def", Def},
        {"load", Load},
        {"store", Store},
        {"known", Known},
        {"where", Where},
        {"undef", Takes<2>},
        {"currentdict", [](Context& c) { return c.Push(c.dictionaries.back()); }},
        {"countdictstack", [](Context& c) { return c.Push(int32_t(c.dictionaries.size())); }},
        {"dictstack", DictStack},
        {"systemdict", [](Context& c) { return c.Push(c.standard.system); }},
        {"statusdict", [](Context& c) { return c.Push(c.standard.system); }},
        {"userdict", [](Context& c) { return c.Push(c.standard.user); }},
        {"globaldict", [](Context& c) { return c.Push(c.standard.global); }},
        {"shareddict", [](Context& c) { return c.Push(c.standard.global); }},
        {"errordict", [](Context& c) { return c.Push(c.standard.error); }},
        {"$error", [](Context& c) { return c.Push(c.standard.error); }},
        {"internaldict", [](Context& c) { return c.Discard(1) && c.Push(c.standard.internal); }},
    };
    return table;
}

} // namespace postscript
