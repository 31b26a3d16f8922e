#include "operations/generators/codes.h"

#include "document/effects/polygons.h"
#include "geometry/units.h"
#include "platform/system/text.h"

#include <map>
#include <qrcodegen.hpp>
#include <zint.h>

namespace {

// A backslash goes before each character that would end its field.
CVX_QrContact Escape(CVX_QrContact contact, std::wstring_view separators)
{
    for (std::wstring* field :
         {&contact.first_name, &contact.last_name, &contact.title, &contact.company, &contact.work_phone,
          &contact.cell_phone, &contact.email, &contact.street, &contact.city, &contact.state, &contact.postal_code,
          &contact.country, &contact.website}) {
        for (size_t at = 0; (at = field->find_first_of(separators, at)) != field->npos; at += 2)
            field->insert(at, 1, L'\\');
    }
    return contact;
}

std::wstring FormatBizCard(const CVX_QrContact& c)
{
    return L"BIZCARD:N:" + c.first_name + L";X:" + c.last_name + L";T:" + c.title + L";C:" + c.company + L";A:" +
           c.street + L"," + c.city + L"," + c.state + L" " + c.postal_code + L";B:" + c.work_phone + L";E:" + c.email +
           L";;";
}

std::wstring FormatMeCard(const CVX_QrContact& c)
{
    return L"MECARD:N:" + c.first_name + L" " + c.last_name + L";TEL:" + c.work_phone + L";ADR:" + c.street + L"," +
           c.city + L"," + c.state + L"," + c.postal_code + L"," + c.country + L";EMAIL:" + c.email + L";URL:" +
           c.website + L";;";
}

std::wstring FormatVCard(const CVX_QrContact& c)
{
    std::wstring card = L"BEGIN:VCARD\nVERSION:3.0\n";
    card += L"N:" + c.last_name + L";" + c.first_name + L";;;\n";
    card += L"FN:" + c.first_name + L" " + c.last_name + L"\n";
    card += L"ORG:" + c.company + L"\n";
    card += L"TITLE:" + c.title + L"\n";
    card += L"TEL;TYPE=WORK,VOICE:" + c.work_phone + L"\n";
    card += L"TEL;TYPE=HOME,VOICE:" + c.cell_phone + L"\n";
    card += L"ADR;TYPE=WORK,PREF:;;" + c.street + L";" + c.city + L";" + c.state + L";" + c.postal_code + L";" +
            c.country + L"\n";
    card += L"LABEL;TYPE=WORK,PREF:" + c.street + L"\\n" + c.city + L"\\," + c.state + L" " + c.postal_code + L"\\n" +
            c.country + L"\n";
    card += L"EMAIL:" + c.email + L"\n";
    card += L"URL:" + c.website + L"\n";
    return card + L"REV:2008-04-24T19:52:43Z\nEND:VCARD";
}

std::optional<qrcodegen::QrCode> EncodeQr(const std::string& bytes)
{
    try {
        return qrcodegen::QrCode::encodeText(bytes.c_str(), qrcodegen::QrCode::Ecc::LOW);
    } catch (const std::length_error&) {
        return std::nullopt;
    }
}

int SymbologyOf(BarcodeType type)
{
    switch (type) {
    case BarcodeType::Code39: return BARCODE_CODE39;
    case BarcodeType::Ean: return BARCODE_EANX;
    case BarcodeType::Ean128: return BARCODE_GS1_128;
    case BarcodeType::UpcA: return BARCODE_UPCA;
    case BarcodeType::UpcE: return BARCODE_UPCE;
    default: return BARCODE_CODE128;
    }
}

void FinishCode(CVX_VornObject& code, double width, double height)
{
    const Bounds box = code.GetBounds();
    CVX_Matrix3x3 matrix = Translation({-box.left, -box.top});
    matrix.Scale(width * InternalUnitsFactor / box.Width(), height * InternalUnitsFactor / box.Height());
    code.TransformGeometry(matrix, StoreMatrix);
    code.ApplyIdentity(BakePoints);
    code.SetFillColor(CVX_VornColor::FromColorRef(0));
    code.SetStrokeType(StrokeType::None); // it would widen the dark parts
}

} // namespace

std::wstring CVX_QrCodePayload::FormatPayload() const
{
    switch (type) {
    case QrPayloadType::BizCard: return FormatBizCard(Escape(bizcard, L";,\\"));
    case QrPayloadType::MeCard: return FormatMeCard(Escape(mecard, L";,\\:"));
    case QrPayloadType::VCard: return FormatVCard(Escape(vcard, L";,\\"));
    case QrPayloadType::Email: return L"mailto:" + email_address;
    case QrPayloadType::Location: return L"geo:" + latitude + L"," + longitude;
    case QrPayloadType::Text: return text;
    case QrPayloadType::Sms: return L"sms:" + sms_number + L":" + sms_message;
    case QrPayloadType::Telephone: return L"tel:" + telephone;
    case QrPayloadType::WebAddress:
        return (EqualsIgnoreCase(web_address.substr(0, 4), L"http") ? L"" : L"http://") + web_address;
    }
    return {};
}

ShapePtr CVX_QrCodePayload::BuildQrCode() const
{
    const std::optional<qrcodegen::QrCode> code = EncodeQr(ToUtf8(FormatPayload()));
    if (!code)
        return nullptr;
    constexpr ClipperLib::cInt Module = 1000;
    ClipperLib::Paths modules;
    for (int y = 0; y < code->getSize(); ++y) {
        for (int x = 0; x < code->getSize(); ++x) {
            const ClipperLib::cInt left = x * Module, top = y * Module;
            while (code->getModule(x, y))
                ++x;
            if (x * Module > left)
                modules.push_back({{left, top}, {x * Module, top}, {x * Module, top + Module}, {left, top + Module}});
        }
    }
    ShapePtr shape = BuildShapeFromPolygons({Simplify(modules, ClipperLib::pftNonZero), {}}, false);
    shape->name = L"QR";
    FinishCode(*shape, width, height);
    return shape;
}

ObjectPtr RenderBarcode(const CVX_BarcodeSettings& settings, BarcodeError& error)
{
    const std::unique_ptr<zint_symbol, void (*)(zint_symbol*)> symbol(ZBarcode_Create(), ZBarcode_Delete);
    error = BarcodeError::NoMemory;
    if (!symbol)
        return nullptr;
    const std::string bytes = ToUtf8(settings.text);
    symbol->symbology = SymbologyOf(settings.type);
    symbol->input_mode = UNICODE_MODE; // the text is UTF-8
    symbol->height =
        static_cast<float>(std::clamp(std::trunc(settings.height * 72), 1.0, 2000.0)); // beside the guard bars' 5
    error = static_cast<BarcodeError>(ZBarcode_Encode_and_Buffer_Vector(
        symbol.get(), reinterpret_cast<const unsigned char*>(bytes.c_str()), static_cast<int>(bytes.size()), 0));
    if (error != BarcodeError::None)
        return nullptr;

    std::map<float, Bounds> bars; // long ones come in parts
    for (const zint_vector_rect* part = symbol->vector->rectangles; part; part = part->next) {
        const Bounds box = {part->x, part->y, part->x + part->width, part->y + part->height};
        bars.try_emplace(part->x, box).first->second.Include(box);
    }
    auto group = std::make_unique<CVX_VornObjectGroup>();
    for (const auto& [left, box] : bars) {
        auto bar = std::make_unique<CVX_VornObjectShape>();
        bar->Path().AddRectangle(box);
        group->AddChild(std::move(bar));
    }
    FinishCode(*group, settings.width, settings.height);
    return group;
}
