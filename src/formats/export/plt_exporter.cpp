#include "formats/export/plt_exporter.h"

#include "document/project/page.h"
#include "document/project/project.h"
#include "formats/export/cut_outlines.h"
#include "platform/system/cancel.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

namespace {

// Toward zero; what is whole but for the noise of its conversion stays so.
double Truncate(double steps)
{
    return std::trunc(std::clamp(steps + std::copysign(1e-6, steps), -1e9, 1e9));
}

class Plot {
public:
    explicit Plot(const CVX_VornExportOptions& options)
        : options_(options),
          scale_(options.plotterUnits / InternalUnitsFactor), page_{Truncate(options.width * options.plotterUnits),
                                                                    Truncate(options.height * options.plotterUnits)}
    {
    }

    void WriteContour(const CVX_VornSubpath& contour)
    {
        if (contour.pierce)
            return WriteDots(contour);
        contour.AddTo(*this);
        if (contour.closed && last_ != first_)
            Write("PD", first_);
    }

    // For CVX_VornSubpath::AddTo
    void MoveTo(Point to)
    {
        Write("PU", to * scale_);
        first_ = last_;
    }
    void LineTo(Point to) { Write("PD", to * scale_); }
    void CurveTo(Point control1, Point control2, Point to)
    {
        constexpr double FewestLines = 3, MostLines = 1e6;
        CVX_BezierSegment curve{last_, control1 * scale_, control2 * scale_, to * scale_};
        const auto count =
            static_cast<int>(std::clamp(curve.ComputeLength() / GetLineLength(), FewestLines, MostLines));
        for (int i = 1; i < count; ++i)
            Write("PD", curve.PointAt(double(i) / count));
        LineTo(to);
    }

    std::string text;

private:
    double GetLineLength() const
    {
        switch (options_.curveResolution) {
        case CurveResolution::High: return 10;
        case CurveResolution::Normal: return 30;
        default: return 40;
        }
    }

    void WriteDots(const CVX_VornSubpath& perforation)
    {
        for (const CVX_VornPathPoint* dot : perforation.Points()) {
            MoveTo(dot->Position());
            LineTo(dot->Position());
        }
    }

    void Write(const char* instruction, Point steps)
    {
        using enum PlotterOrigin;
        last_ = {Truncate(steps.x), Truncate(steps.y)};
        const PlotterOrigin origin = options_.plotterOrigin;
        const double x = origin == TopRight || origin == BottomRight ? page_.x - last_.x : last_.x;
        const double y = origin == BottomLeft || origin == BottomRight ? page_.y - last_.y : last_.y;
        text += instruction + std::to_string(std::lround(x)) + ',' + std::to_string(std::lround(y)) + ';';
    }

    const CVX_VornExportOptions& options_;
    const double scale_;
    const Point page_;
    Point first_, last_; // of the contour, in whole steps and not yet mirrored
};

} // namespace

bool CVX_VornObjectExporterPlt::Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                                       CVX_VornExportOptions& options)
{
    if (!page)
        return false;
    project.GetDisplayedMatSize(options.width, options.height);
    Plot plot(options);
    plot.text = ToUtf8(Format(L"IN;VS%d,1;PW%.3f,1;P0;", options.penVelocity, options.penWidth));
    const CutOutlines outlines(project, *page);
    for (const ObjectLinks& piece : outlines.Pieces()) {
        for (const CVX_VornObject* shape : piece) {
            if (IsCancelled())
                return false;
            for (const CVX_VornSubpath* contour : GetCutContours(*shape))
                plot.WriteContour(*contour);
        }
    }
    plot.text += "PU0,0;!PG;";
    plot.text.append(static_cast<size_t>(options.plotterOrigin), '\n'); // tells the importer, and no machine minds
    return file.WriteAll(plot.text, true);
}
