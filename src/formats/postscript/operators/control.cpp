// Conditions, loops, attributes and conversions. A failure ends the procedures around it, up to the nearest loop, exec
// or stopped.
#include "formats/postscript/operators/operators.h"

#include <algorithm>
#include <charconv>

namespace postscript {

namespace {

// Conditions

bool Exec(Context& context)
{
    Object operand;
    if (!context.Pop(operand))
        return false;
    // The results of both calls are dropped, which is how a failure inside ends here and the
    // program goes on after exec.
    if (operand.kind == Kind::Name)
        context.ExecuteObject(operand);
    else
        context.Execute(operand);
    return true;
}

bool If(Context& context)
{
    Object condition, procedure;
    // The procedure lies above the condition and comes off first. A false condition succeeds
    // without running anything, while a failure of the procedure is passed on.
    return context.PopProcedure(procedure) && context.Pop(condition, Kind::Boolean) &&
           (!condition.integer || context.Execute(procedure));
}

bool IfElse(Context& context)
{
    Object condition, yes, no;
    return context.PopProcedure(no) && context.PopProcedure(yes) && context.Pop(condition, Kind::Boolean) &&
           context.Execute(condition.integer ? yes : no);
}

bool Stopped(Context& context)
{
    Object operand;
    if (!context.Pop(operand))
        return false;
    // The earlier error and stop request are set aside, so that what is found afterwards comes
    // from this operand.
    const Error before = std::exchange(context.error, Error::None);
    const bool was_requested = std::exchange(context.stop_requested, false), had_gaps = context.has_gaps;
    // Both a failed run and a stop count as stopped. The second test catches a stop that was
    // swallowed on the way, for example by a loop, which reports success.
    const bool stopped = !context.Execute(operand) || context.error == Error::Stop;
    // Another error, such as that of quit, stays in place for the code around to see.
    if (context.error == Error::None || context.error == Error::Stop)
        context.error = before;
    context.stop_requested = was_requested;
    // Gaps noted during the attempt are forgotten, whether it succeeded or not.
    context.has_gaps = had_gaps;
    return context.Push(stopped);
}

bool Exit(Context& context)
{
    // The failure unwinds the procedures in between, and the flag tells RunPasses that the loop is
    // over.
    context.exit_requested = true;
    return context.Fail(Error::Exit);
}

bool Stop(Context& context)
{
    // Loop tests this flag before each pass, as RunPasses looks at the one for exit alone.
    context.stop_requested = true;
    return context.Fail(Error::Stop);
}

// Loops

// Runs the procedure for as long as `prepare` says that there is a pass, and pushes what that gets.
template<class Prepare>
bool RunPasses(Context& context, const Object& procedure, Prepare prepare)
{
    const Array& body = *procedure.As<Array>();
    // A request left from before must not end this loop after its first pass.
    context.exit_requested = false;
    // The number given to prepare is that of the passes done, so it is 0 at first. Operands for a
    // pass are pushed there, before the body runs.
    for (int64_t pass = 0; prepare(pass) && context.ExecuteElements(body) && !context.exit_requested;)
        ++pass;
    // Cleared again so that an exit leaves the innermost loop and not the one around it. Returning
    // true whatever happened is what makes a loop a place where failures end.
    context.exit_requested = false;
    return true;
}

bool For(Context& context)
{
    Object initial, increment, limit, procedure;
    if (!context.PopProcedure(procedure) || !context.PopNumber(limit) || !context.PopNumber(increment) ||
        !context.PopNumber(initial))
        return false;
    // The procedure gets integers if all three operands are integers. Counting is done in reals
    // either way, which hold any 32-bit integer exactly and can step past 2147483647 without
    // overflow.
    const bool is_whole =
        initial.kind == Kind::Integer && increment.kind == Kind::Integer && limit.kind == Kind::Integer;
    const double step = increment.GetReal(), last = limit.GetReal();
    double value = initial.GetReal();
    return RunPasses(context, procedure, [&](int64_t pass) {
        // The first pass uses the initial value itself, so the step is added from the second on.
        value += pass > 0 ? step : 0;
        // The limit is included: 1 1 3 gives 1, 2, 3, and 3 -1 1 gives 3, 2, 1. A step of 0 is
        // tested like a negative one.
        if (step > 0 ? value > last : value < last)
            return false;
        return is_whole ? context.Push(Truncate(value)) : context.Push(value);
    });
}

bool Repeat(Context& context)
{
    Object count, procedure;
    // A count of 0 or less makes no pass, and a real one is cut, so 2.9 makes two.
    return context.PopProcedure(procedure) && context.PopNumber(count) &&
           RunPasses(context, procedure, [&](int64_t pass) { return pass < count.GetInt(); });
}

bool Loop(Context& context)
{
    Object procedure;
    if (!context.PopProcedure(procedure))
        return false;
    context.stop_requested = false;
    RunPasses(context, procedure, [&](int64_t) { return !context.stop_requested; });
    // Ending through exit or stop is the regular way out. After any other end the loop itself
    // fails, unlike the other loops.
    return context.error == Error::Exit || context.error == Error::Stop;
}

bool ForAllEntries(Context& context, Dict& dict, const Object& procedure)
{
    // Taken before the first pass, so entries that the procedure adds don't lengthen the loop:
    // with 3 at the start and 2 added, there are still 3 passes.
    const auto count = std::ssize(dict.entries);
    std::vector<Name> keys;
    return RunPasses(context, procedure, [&](int64_t pass) {
        // The keys are listed at the first pass and again when the number of entries has changed.
        // If Spend refuses, the old list stays, which is why its own size limits the passes too.
        if (keys.size() != dict.entries.size() && context.Spend(8 * dict.entries.size()))
            keys = dict.SortedKeys();
        if (pass >= std::min(count, std::ssize(keys)))
            return false;
        // A key can be gone although the number of entries is the same, if another took its place.
        // It then comes with null.
        const Object* value = dict.Find(keys[pass]);
        return context.Push(keys[pass], value ? Share(context, *value) : Object());
    });
}

bool ForAll(Context& context)
{
    Object container, procedure;
    if (!context.PopProcedure(procedure) || !context.Pop(container))
        return false;
    if (Dict* dict = container.As<Dict>())
        return ForAllEntries(context, *dict, procedure);
    // Kinds without a length give 0 and make no pass, so the string access below is reached for
    // strings alone.
    const int32_t count = container.Length();
    return RunPasses(context, procedure, [&](int64_t pass) {
        if (pass >= count)
            return false;
        if (const Array* array = container.As<Array>())
            return context.Push(Share(context, array->elements[pass]));
        return context.Push(int32_t(uint8_t(container.As<String>()->Data()[pass])));
    });
}

// Binding

// Illustrator's one-letter operators stay names: files use such names for their own variables, and define them later.
bool IsBindable(const Object& value)
{
    // Compares addresses, not names, since an operator object points at its row of the table.
    const auto is_it = [&](const Operator& row) { return &row == value.action; };
    return value.kind == Kind::Operator && std::ranges::none_of(IllustratorOperators(), is_it);
}

bool Bind(Context& context)
{
    if (context.operands.empty())
        return context.Fail(Error::TooFewOperands);
    if (!context.operands.back().IsProcedure())
        return context.Fail(Error::WrongKind);
    // A growing list takes the place of recursion. It is walked by index because push_back may
    // move it.
    std::vector<Array*> procedures = {context.operands.back().As<Array>()};
    procedures[0]->reached = true; // procedures can hold each other
    for (size_t i = 0; i < procedures.size() && context.Spend(procedures[i]->elements.size()); ++i) {
        for (Object& element : procedures[i]->elements) {
            // Procedures nested in this one are queued once, even when several places hold them. A
            // literal array isn't entered.
            if (element.IsProcedure() && !std::exchange(element.composite->reached, true))
                procedures.push_back(element.As<Array>());
            if (element.kind != Kind::Name || !element.IsExecutable() || context.IsGivenUp())
                continue;
            // The name is replaced in the array itself, so other holders see it too. Names that
            // stand for procedures or for nothing yet stay and are looked up when they run.
            if (const Object* value = context.FindExactly(element.name); value && IsBindable(*value))
                element = *value;
        }
    }
    // This has to run however the loop above ended. Heap::Collect would take a procedure that is
    // still marked for one already visited, and delete what it alone holds.
    for (Array* procedure : procedures)
        procedure->reached = false;
    return true;
}

// Attributes

bool Type(Context& context)
{
    // The index is the value of Kind, so the order must follow that enum, with entries at 0, 2 and
    // 13 to fill its gaps.
    static constexpr std::string_view names[] = {"",           "booleantype",     "fonttype", "integertype",
                                                 "marktype",   "nametype",        "nulltype", "operatortype",
                                                 "realtype",   "arraytype",       "dicttype", "filetype",
                                                 "gstatetype", "packedarraytype", "savetype", "stringtype"};
    Object operand;
    return context.Pop(operand) && context.Push(context.heap.Intern(names[int(operand.kind)]));
}

template<auto attribute, auto value>
bool SetAttribute(Context& context)
{
    if (context.operands.empty())
        return context.Fail(Error::TooFewOperands);
    // Changes the operand where it lies. For a composite the attributes are in the shared object,
    // so its other holders see the change; for a simple object it stays with this copy.
    context.operands.back().GetAttributes().*attribute = value;
    return true;
}

template<Access most_restricted>
bool CheckAccess(Context& context)
{
    Object operand;
    // Access runs from least to most restricted, so rcheck accepts unlimited and read-only
    // objects, and wcheck just unlimited ones.
    return context.Pop(operand) && context.Push(operand.GetAttributes().access <= most_restricted);
}

bool XCheck(Context& context)
{
    Object operand;
    return context.Pop(operand) && context.Push(operand.IsExecutable());
}

// Conversions

bool Convert(Context& context, Kind to)
{
    Object operand;
    if (!context.Pop(operand))
        return false;
    if (!operand.IsNumber() && operand.kind != Kind::String)
        return context.Fail(Error::WrongKind);
    if (to == Kind::Name)
        return context.Push(Object(KeyOf(context, operand), operand.IsExecutable()));
    return to == Kind::Integer ? context.Push(operand.GetInt()) : context.Push(operand.GetReal());
}

template<class... Arguments>
std::string Digits(Arguments... arguments)
{
    // With a sign, the point and six decimals that makes 317 characters, so to_chars has room
    // enough.
    char digits[400]; // the largest real has 309 before its point
    return {digits, std::to_chars(digits, std::end(digits), arguments...).ptr};
}

std::string Describe(Context& context, const Object& object)
{
    switch (object.kind) {
    case Kind::Boolean: return object.integer ? "true" : "false";
    case Kind::Integer: return Digits(object.integer);
    // Six decimals are written even when they are zeros, so 0.5 becomes 0.500000.
    case Kind::Real: return Digits(object.real, std::chars_format::fixed, 6);
    case Kind::Name:
    case Kind::Operator:
    case Kind::String: return std::string(TextOf(context, object));
    default: return "-nostringval-";
    }
}

bool PushFilled(Context& context, const Object& string, std::string_view text)
{
    // Must come before SetText, which changes the length: a text of 8 bytes in a string of 5
    // counts as 3 more. A shorter text keeps the length, so 42 in a new string of 10 still has
    // length 10, while GetText gives 42.
    context.heap.CountGrowth(std::max<ptrdiff_t>(0, std::ssize(text) - string.Length()));
    string.As<String>()->SetText(text);
    return context.Push(string);
}

bool Cvs(Context& context)
{
    Object object, string;
    return context.Pop(string, Kind::String) && context.Pop(object) &&
           PushFilled(context, string, Describe(context, object));
}

bool Cvrs(Context& context)
{
    Object number, base, string;
    if (!context.Pop(string, Kind::String) || !context.PopNumber(base) || !context.PopNumber(number))
        return false;
    const int32_t radix = base.GetInt();
    // Bases other than 8 and 16 are written in decimal. Base 10 keeps a real as it is, and the
    // others cut it to an integer first.
    if (radix != 8 && radix != 16)
        return PushFilled(context, string, Describe(context, radix == 10 ? number : Object(number.GetInt())));
    // Negative numbers are written by their 32 bits, so -1 in base 16 is FFFFFFFF. The loop is
    // there because to_chars writes small letters.
    std::string text = Digits(uint32_t(number.GetInt()), radix);
    for (char& digit : text)
        digit = digit >= 'a' ? static_cast<char>(digit - 'a' + 'A') : digit;
    return PushFilled(context, string, text);
}

} // namespace

OperatorTable ControlOperators()
{
    static constexpr Operator table[] = {
        {"exec", Exec},          {"if", If},
        {"ifelse", IfElse},      {"for", For},
        {"repeat", Repeat},      {"loop", Loop},
        {"forall", ForAll},      {"exit", Exit},
        {"stop", Stop},          {"break", Stop},
        {"stopped", Stopped},    {"quit", [](Context& c) { return c.Fail(Error::Quit); }},
        {"bind", Bind},          {"countexecstack", Takes<0>},
        {"execstack", Takes<0>}, {"start", Takes<0>},
    };
    return table;
}

OperatorTable ConversionOperators()
{
    // On an empty stack cvlit succeeds and does nothing, while the other operators that set
    // attributes fail there.
    static constexpr Operator table[] = {
        {"type", Type},
        {"cvlit", [](Context& c) { return c.operands.empty() || SetAttribute<&Attributes::executable, false>(c); }},
        {"cvx", SetAttribute<&Attributes::executable, true>},
        {"xcheck", XCheck},
        {"readonly", SetAttribute<&Attributes::access, Access::ReadOnly>},
        {"executeonly", SetAttribute<&Attributes::access, Access::ExecuteOnly>},
        {"noaccess", SetAttribute<&Attributes::access, Access::None>},
        {"rcheck", CheckAccess<Access::ReadOnly>},
        {"wcheck", CheckAccess<Access::Unlimited>},
        {"cvi", [](Context& c) { return Convert(c, Kind::Integer); }},
        {"cvr", [](Context& c) { return Convert(c, Kind::Real); }},
        {"cvn", [](Context& c) { return Convert(c, Kind::Name); }},
        {"cvs", Cvs},
        {"cvrs", Cvrs},
        {"null", [](Context& c) { return c.Push(Object()); }},
    };
    return table;
}

} // namespace postscript
