// The short elements that carry some values of marks. Preference files have the full one, "regmarks".
#pragma once

class CVX_VornRegMarks;
class CVX_XmlElement;
class CVX_XmlWriter;

// With the offset
void WriteShortMarksXml(const CVX_VornRegMarks& marks, const char* element_name, CVX_XmlWriter& writer);

// "regmarks_silhouette", with the four margins. What is there is taken without regard to its range.
void WriteMarksXml(const CVX_VornRegMarks& marks, CVX_XmlWriter& writer);
void ReadMarksXml(CVX_VornRegMarks& marks, const CVX_XmlElement& element);
