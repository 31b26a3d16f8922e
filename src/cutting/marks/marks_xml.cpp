#include "cutting/marks/marks_xml.h"

#include "cutting/catalogue/reg_marks.h"
#include "foundation/xml/attributes.h"

namespace {

template<class Marks, class Visit>
void ForEachValue(Marks& marks, Visit visit)
{
    visit("show", marks.shown);
    visit("margin_l", marks.margins.left);
    visit("margin_r", marks.margins.right);
    visit("margin_t", marks.margins.top);
    visit("margin_b", marks.margins.bottom);
    visit("size", marks.size);
    visit("thick", marks.thickness);
}

} // namespace

void WriteShortMarksXml(const CVX_VornRegMarks& marks, const char* element_name, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<").AppendRaw(element_name);
    WriteAttribute(writer, "show", int32_t{marks.shown});
    WriteAttribute(writer, "margin", marks.offset);
    WriteAttribute(writer, "size", marks.size);
    WriteAttribute(writer, "thick", marks.thickness);
    writer.AppendRaw(" />\n");
}

void WriteMarksXml(const CVX_VornRegMarks& marks, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<regmarks_silhouette");
    ForEachValue(marks, [&](const char* name, auto value) { WriteAttribute(writer, name, value); });
    writer.AppendRaw(" />\n");
}

void ReadMarksXml(CVX_VornRegMarks& marks, const CVX_XmlElement& element)
{
    ForEachValue(marks, [&](const char* name, auto& value) { ReadAttribute(element, name, value); });
}
