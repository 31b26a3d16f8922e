// QR codes and barcodes as outlines. Both come black, at the origin, and without the blank margin that readers need
// around them. Sizes are in user units.
#pragma once

#include "document/effects/refitting.h"

#include <string>

struct CVX_QrContact {
    std::wstring first_name, last_name, title, company, work_phone, cell_phone, email;
    std::wstring street, city, state, postal_code, country, website;
};

enum class QrPayloadType : int32_t { BizCard = 0, MeCard, VCard, Email, Location, Text, Sms, Telephone, WebAddress };

// Each type keeps its own fields.
struct CVX_QrCodePayload {
    std::wstring FormatPayload() const; // empty for an unknown type

    // One shape "QR", with neighboring modules united. None when the text is too long for any code.
    ShapePtr BuildQrCode() const;

    QrPayloadType type = QrPayloadType::WebAddress;
    CVX_QrContact bizcard, mecard, vcard;
    std::wstring email_address, email_message; // the message is no part of the code
    std::wstring latitude, longitude;
    std::wstring text;
    std::wstring sms_number, sms_message;
    std::wstring telephone;
    std::wstring web_address;
    double width = 1, height = 1;
};

enum class BarcodeType : int32_t { Code39 = 0, Code128 = 1, Ean = 2, Ean128 = 3, UpcA = 4, UpcE = 5 };

struct CVX_BarcodeSettings {
    BarcodeType type = BarcodeType::Code128;
    std::wstring text;
    double width = 1.5, height = 0.5;
};

// Zint's codes. It has others too.
enum class BarcodeError : int32_t {
    None = 0,
    TooLong = 5,
    InvalidData = 6,
    InvalidCheck = 7,
    InvalidOption = 8,
    EncodingProblem = 9,
    NoMemory = 11,
};

// A group with a rectangle for each bar, without the text below them
ObjectPtr RenderBarcode(const CVX_BarcodeSettings& settings, BarcodeError& error);
