// Reads a DWG drawing from the standard input and writes it as DXF text. libdxfrw does that as a WebAssembly module,
// which lies beside this program. In a process of its own a hostile drawing does no harm, the memory comes back, and
// the library's license (GPL 2 only) stays apart from the application.
#include <filesystem>
#include <fstream>
#include <iostream>
#include <jsc/jsc.h>
#include <sstream>

namespace {

// The library reports errors for drawings that it has read whole, so only what it writes counts. It reads the unit
// under another name than it writes it, and leaves the zeros at the ends of texts, where the conversion to a C string
// would stop.
constexpr const char* Conversion = R"(
    var dxf = null;
    const grow = WebAssembly.Memory.prototype.grow, mostBytes = 768 << 20;
    WebAssembly.Memory.prototype.grow = function (pages) {
        if (this.buffer.byteLength + pages * 65536 > mostBytes)
            throw new RangeError();
        return grow.call(this, pages);
    };
    createModule({
        print: () => {},
        printErr: () => {},
        instantiateWasm: (imports, done) => {
            const module = new WebAssembly.Module(library), instance = new WebAssembly.Instance(module, imports);
            done(instance, module);
            return instance.exports;
        },
    }).then(module => {
        const database = new module.DRW_Database(), handler = new module.DRW_FileHandler();
        handler.database = database;
        handler.fileImport(new Uint8Array(drawing), database, false, false);
        const units = database.header.getVar('INSUNITS');
        if (units)
            database.header.addInt('$INSUNITS', units.getInt(), 70);
        dxf = handler.fileExport(module.DRW_Version.AC1015, false, database, false).replaceAll('\0', '');
    }).catch(() => { dxf = ''; });
)";

std::string ReadAll(const std::istream& in)
{
    std::ostringstream all;
    all << in.rdbuf();
    return std::move(all).str();
}

void SetBytes(JSCContext* context, const char* name, std::string& bytes)
{
    jsc_context_set_value(context, name,
                          jsc_value_new_array_buffer(context, bytes.data(), bytes.size(), nullptr, nullptr));
}

} // namespace

int main()
{
    std::ios::sync_with_stdio(false);
    const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const std::string loader = ReadAll(std::ifstream(folder / "libdxfrw.js"));
    std::string library = ReadAll(std::ifstream(folder / "libdxfrw.wasm")), drawing = ReadAll(std::cin);

    JSCContext* context = jsc_context_new();
    SetBytes(context, "library", library);
    SetBytes(context, "drawing", drawing);
    for (const char* script : {loader.c_str(), Conversion}) { // promises are kept before each call returns
        g_object_unref(jsc_context_evaluate(context, script, -1));
        if (JSCException* exception = jsc_context_get_exception(context)) {
            std::cerr << jsc_exception_get_message(exception) << '\n';
            return 1;
        }
    }
    JSCValue* dxf = jsc_context_get_value(context, "dxf");
    return jsc_value_is_string(dxf) && std::cout << jsc_value_to_string(dxf) << std::flush ? 0 : 1;
}
