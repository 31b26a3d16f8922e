// Small PDF files, written by hand.
#pragma once

#include <string>
#include <vector>

inline std::string PdfStream(const std::string& entries, const std::string& data)
{
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>\nstream\n" + data + "\nendstream";
}

// One page for each content, all with the same resources. The further objects have the numbers from 3 on.
inline std::string MakePdf(const std::vector<std::string>& contents, const std::string& resources = "",
                           std::vector<std::string> objects = {}, const std::string& catalog = "")
{
    std::string kids;
    for (const std::string& content : contents) {
        objects.push_back(PdfStream("", content));
        objects.push_back("<</Type/Page/Parent 2 0 R/Contents " + std::to_string(objects.size() + 2) + " 0 R>>");
        kids += std::to_string(objects.size() + 2) + " 0 R ";
    }
    objects.insert(objects.begin(), {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                     "<</Type/Pages/MediaBox[0 0 612 792]/Count " + std::to_string(contents.size()) +
                                         "/Kids[" + kids + "]/Resources<<" + resources + ">>>>"});
    const std::string count = std::to_string(objects.size() + 1);
    std::string file = "%PDF-1.4\n", table = "xref\n0 " + count + "\n0000000000 65535 f \n";
    for (size_t i = 0; i < objects.size(); ++i) {
        table += std::to_string(10'000'000'000 + file.size()).substr(1) + " 00000 n \n";
        file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    return file + table + "trailer\n<</Size " + count + "/Root 1 0 R>>\nstartxref\n" + std::to_string(file.size()) +
           "\n%%EOF\n";
}
