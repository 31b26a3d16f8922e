/*
 * Reads a drawing as a run of records after a header of 128 bytes and builds a folder of objects
 * from them. A record has a byte each for its code, its class and the type of its values, and for
 * known types a count. ReadValues puts the values into the Context in place of the previous ones,
 * and the shape at hand takes them from there. Shapes and reader share one cursor, so a shape can
 * read on past its record.
 */
#include "formats/foreign/gsd/importer.h"

#include "document/objects/group.h"
#include "formats/foreign/gsd/shapes.h"
#include "platform/system/text.h"

using namespace gsd;

namespace {

enum class RecordClass : uint8_t { Document = 3, Shape = 4, Style = 5, End = 16 };

class CVX_FileGraphtecGsdReader {
public:
    explicit CVX_FileGraphtecGsdReader(Context& context) : context_(context), in_(context.in) {}

    void ReadRecords()
    {
        constexpr int PageSize = 3, StyleName = 5, FillColor = 16;
        while (in_.Left() > 0) {
            const int code = in_.U8();
            const auto record_class = static_cast<RecordClass>(in_.U8());
            if (record_class == RecordClass::End || !ReadValues())
                return;
            if (record_class == RecordClass::Shape) {
                OnShapeRecord(static_cast<Code>(code));
            } else if (record_class == RecordClass::Document && code == PageSize) {
                context_.height = context_.PopPair().y;
            } else if (record_class == RecordClass::Style && code == StyleName) {
                // The length and bytes of the name follow the record; left unread they would be
                // taken for the next one.
                in_.Skip(in_.U8());
            } else if (record_class == RecordClass::Style && code == FillColor && context_.builder.current_shape) {
                context_.builder.current_shape->SetFillColor(CVX_VornColor::FromColorRef(context_.PopFrontInt()));
            }
        }
    }

private:
    bool ReadValues() // false when the file ends in them
    {
        enum Type { Immediate, Bytes, Shorts, Words, Reals, String };
        context_.integers.clear();
        context_.reals.clear();
        context_.text.clear();
        const int type = in_.U8();
        // Such a record ends with its type byte. Its lists stay empty, so a number asked of it is
        // 0.
        if (type > String)
            return true;
        if (in_.Left() == 0)
            return false;
        const size_t count = in_.U8(), bytes_each[] = {0, 1, 2, 4, 8, 1};
        if (count * bytes_each[type] > in_.Left())
            return false;
        // An immediate value is the count byte itself: 7 gives the integer 7, with no more bytes
        // to read.
        if (type == Immediate)
            context_.integers.push_back(static_cast<uint32_t>(count));
        else if (type == String)
            context_.text = FromAnsi(in_.Bytes(count));
        for (size_t i = 0; i < count && type != Immediate && type != String; ++i) {
            if (type == Reals)
                context_.reals.push_back(in_.F64());
            else
                context_.integers.push_back(type == Bytes ? in_.U8() : type == Shorts ? in_.U16() : in_.U32());
        }
        return true;
    }

    void OnShapeRecord(Code code)
    {
        // An open picture gets each record first, even one that would begin a shape, until its
        // last.
        if (image_) {
            image_->ReadRecord(code, context_);
            if (code == Code::ImageEnd)
                image_.reset();
        } else if (code == Code::BeginShape) {
            context_.builder.DropEmptyShape();
            context_.builder.OnBeginShape();
        } else if (code == Code::Kind) {
            const auto kind = static_cast<Kind>(context_.PopFrontInt());
            // Otherwise the shape before would take the records that follow a picture. A kind that
            // MakeShape doesn't know leaves null as well, and its records are passed over.
            shape_.reset();
            (kind == Kind::Image ? image_ : shape_) = MakeShape(kind);
        } else if (shape_) {
            shape_->ReadRecord(code, context_);
        }
    }

    Context& context_;
    FileCursor& in_;
    std::unique_ptr<CVX_FileGraphtecGsd_Shape> shape_, image_; // the latter takes all records up to its last
};

} // namespace

ObjectPtr CVX_VornObjectImporterGsd::Import(const CVX_FilePath& file, ImportFlags)
{
    Context context;
    if (!context.in.Open(file))
        return Fail(ForeignError::CannotOpen);
    if (context.in.Bytes(16) != "GRAPHTEC PRT&CUT")
        return Fail(ForeignError::NothingRecognized);
    context.in.Seek(128);

    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->name = file.GetFileName();
    context.builder = {
        .scale = UnitsPerMillimeter, .current_group = folder.get(), .base_name = file.GetFileName(path_no_extension)};
    CVX_FileGraphtecGsdReader(context).ReadRecords();
    context.builder.DropEmptyShape();
    // This comes before OnlyChildOrAll, since combining can leave a single child, which is then
    // returned by itself.
    CombineNestedShapes(folder.get());
    return Finish(OnlyChildOrAll(std::move(folder)), file);
}
