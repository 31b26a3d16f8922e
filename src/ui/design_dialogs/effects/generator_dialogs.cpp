// The dialogs that make a new object out of nothing: QR codes, bar codes and puzzles.
#include "operations/generators/codes.h"
#include "operations/generators/puzzle.h"
#include "resources/dialogs/effects.h"
#include "resources/strings/effects.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/toolkit/closing_rows.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>

namespace {

// OK places what the preview shows, unless something has changed since.
class GeneratorDialog : public DesignDialog {
protected:
    GeneratorDialog(CVX_VornWorkspaceUI& workspace, DialogId template_id, Flags<PreviewFlag> look)
        : DesignDialog(workspace, template_id), look_(look)
    {
    }

    using enum dialog::qr_code::Item;

    // Called by Preview alone. Null means there is nothing to place, and OK then keeps the dialog
    // open.
    virtual ObjectPtr Build() = 0;

    ValueBox& Size(ItemId id, double& inches) { return Length(id, inches).Arrows({0.1, 99999, 1}).Positive(); }

    void OnInitDialog() override
    {
        // The picture is attached before the base sets up the controls, since BindControls of the
        // QR code and puzzle dialogs ends with a preview that draws into it.
        preview_.Attach(Picture, *this);
        Button(UpdatePreviewButton, [this] { UpdatePreview(); });
        DesignDialog::OnInitDialog();
    }

    // A change only marks the result as old. It is built again by the update button or by OK, not
    // at each key.
    void OnSettingChanged(ItemId) override { is_out_of_date_ = true; }

    void Preview() override
    {
        // The preview holds a plain pointer to result_, so it must let go before the assignment
        // destroys the old object.
        preview_.Clear();
        result_ = Build();
        preview_.SetObject(result_.get(), look_);
        // A failed build still counts as out of date, so the next OK tries again.
        is_out_of_date_ = !result_;
    }

    bool Apply() override
    {
        // After a change, OK builds once more and places that. Without one, the very object in the
        // preview is placed.
        if (is_out_of_date_)
            Preview();
        if (!result_)
            return false;
        // The preview lets go of the object before it moves to the workspace.
        preview_.Clear();
        workspace_.AddObject(std::move(result_));
        return true;
    }

private:
    const Flags<PreviewFlag> look_;
    ObjectPtr result_;
    CVX_VornControlObjectPreview preview_;
    // True from the start, so OK builds an object even when no preview was ever made.
    bool is_out_of_date_ = true;
};

// ---- QR codes ----

struct ContactField {
    ItemId label, box;
    // A pointer to a member ties the row to its text in CVX_QrContact, so one loop can bind all
    // the boxes.
    std::wstring CVX_QrContact::*text;
    // False hides the row for MeCard alone; the other two contact types show it.
    bool is_in_mecard = true;
};
using enum dialog::qr_code::Item;
// The first two rows have a second use: the label and box pairs of the plain types are laid over
// them. Moving other rows to the top moves those boxes too.
constexpr ContactField contact_fields[] = {
    {FirstNameLabel, FirstName, &CVX_QrContact::first_name},
    {LastNameLabel, LastName, &CVX_QrContact::last_name},
    {CompanyLabel, Company, &CVX_QrContact::company},
    {JobTitleLabel, JobTitle, &CVX_QrContact::title, false},
    {StreetLabel, Street, &CVX_QrContact::street},
    {CityLabel, City, &CVX_QrContact::city},
    {StateLabel, State, &CVX_QrContact::state},
    {PostalCodeLabel, PostalCode, &CVX_QrContact::postal_code},
    {CountryLabel, Country, &CVX_QrContact::country},
    {WorkPhoneLabel, WorkPhone, &CVX_QrContact::work_phone},
    {CellPhoneLabel, CellPhone, &CVX_QrContact::cell_phone, false},
    {EmailLabel, Email, &CVX_QrContact::email},
    {WebsiteLabel, Website, &CVX_QrContact::website},
};

// The types that are no contacts share two boxes.
struct PlainForm {
    QrPayloadType type;
    TextId first_label;
    std::wstring CVX_QrCodePayload::*first;
    TextId second_label{};
    // Null means the type has a single box, and the second label and box stay hidden.
    std::wstring CVX_QrCodePayload::*second = nullptr;
};
// The three contact types are left out on purpose, since FindPlainForm tells a contact by finding
// nothing here.
constexpr PlainForm plain_forms[] = {
    {QrPayloadType::Email, text::EmailAddress, &CVX_QrCodePayload::email_address, text::Message,
     &CVX_QrCodePayload::email_message},
    {QrPayloadType::Location, text::Latitude, &CVX_QrCodePayload::latitude, text::Longitude,
     &CVX_QrCodePayload::longitude},
    {QrPayloadType::Text, text::Text, &CVX_QrCodePayload::text},
    {QrPayloadType::Sms, text::TelephoneNumberLabel, &CVX_QrCodePayload::sms_number, text::Message,
     &CVX_QrCodePayload::sms_message},
    {QrPayloadType::Telephone, text::TelphoneNumber, &CVX_QrCodePayload::telephone},
    {QrPayloadType::WebAddress, text::UrlLabel, &CVX_QrCodePayload::web_address},
};

class CVX_VornQRCodeGeneratorDialog : public GeneratorDialog {
public:
    explicit CVX_VornQRCodeGeneratorDialog(CVX_VornWorkspaceUI& workspace)
        : GeneratorDialog(workspace, dialog::qr_code::Template, PreviewFlag::Filled)
    {
    }

private:
    void BindControls() override
    {
        Size(Width, payload_.width);
        Size(Height, payload_.height);
        Choice(Type, payload_.type,
               {text::ContactInformationBIZCARD, text::ContactInformationMeCard, text::ContactInformationVCard,
                text::EMail, text::GeographicLocation, text::PlainText, text::SMS, text::TelephoneNumber, text::URL},
               [this] { ShowFieldsForType(); });
        for (const ContactField& field : contact_fields)
            BindField(field.box, contact_.*field.text);
        BindField(First, first_);
        BindField(Second, second_);
        // The shared boxes take the places of the first two contact rows. They never get in each
        // other's way, because ShowFieldsForType shows either the contact rows or these.
        PutOnto(FirstLabel, contact_fields[0].label);
        PutOnto(First, contact_fields[0].box);
        PutOnto(SecondLabel, contact_fields[1].label);
        PutOnto(Second, contact_fields[1].box);
        rows_.Take(*this, Frame);
        // Both heights are measured before ShowFieldsForType first shrinks the dialog, as every
        // later size is worked out from them.
        full_height_ = GetScreenRect().Height();
        picture_height_ = Item(Picture).GetHeight();
        for (const ItemId item : {Frame, Picture})
            shrinking_.Add(Item(item), anchor::GrowHeight);
        for (const ItemId item : {ItemId(UpdatePreviewButton), ItemId(IDCANCEL), ItemId(IDOK)})
            shrinking_.Add(Item(item), anchor::MoveY);
        ShowFieldsForType();
        // The focus goes to the first box that is visible for the type the payload starts with.
        Item(FindPlainForm() ? ItemId(First) : contact_fields[0].box).Focus();
        Preview();
    }

    void BindField(ItemId id, std::wstring& text)
    {
        Text(id, text);
        Item(id).SetTextLimit(511);
    }

    void PutOnto(ItemId id, ItemId other_id)
    {
        const CVX_Rect place = Item(other_id).GetRectInParent();
        Item(id).SetRect(place);
    }

    // Gives a pointer into the constant table, or null for a contact type.
    const PlainForm* FindPlainForm() const
    {
        const PlainForm* form = std::ranges::find(plain_forms, payload_.type, &PlainForm::type);
        return form == std::end(plain_forms) ? nullptr : form;
    }

    void ShowFieldsForType()
    {
        const PlainForm* form = FindPlainForm();
        // Contact rows show only when there is no plain form. MeCard leaves out the job title and
        // the cell phone, which makes 11 of the 13 rows.
        for (const ContactField& field : contact_fields)
            ShowItems({field.label, field.box},
                      !form && (field.is_in_mecard || payload_.type != QrPayloadType::MeCard));
        ShowItems({FirstLabel, First}, form != nullptr);
        ShowItems({SecondLabel, Second}, form && form->second);
        if (form) {
            Item(FirstLabel).SetText(ProgramText(form->first_label));
            Item(SecondLabel).SetText(ProgramText(form->second_label));
        }
        constexpr int smallest_picture = 180;
        // The dialog gives up the height of the closed rows, but not so much that the picture
        // falls below 180. If the picture is 300 high, at most 120 can go, even when the rows free
        // 200.
        const int saved = std::min(rows_.Close(), picture_height_ - smallest_picture);
        shrinking_.ApplyControlAnchors(0, -saved);
        // The height is reckoned from the full one, not the current one, so changing types again
        // and again doesn't add up.
        SetHeight(full_height_ - saved);
    }

    ObjectPtr Build() override
    {
        // All three contact types get the same contact, so what was typed serves whichever of them
        // is chosen.
        payload_.bizcard = payload_.mecard = payload_.vcard = contact_;
        // The shared texts go only to the members of the chosen type. Text typed for an email
        // address stays in the box after a switch to SMS, and is then used as the number.
        if (const PlainForm* form = FindPlainForm()) {
            payload_.*form->first = first_;
            if (form->second)
                payload_.*form->second = second_;
        }
        return payload_.BuildQrCode();
    }

    CVX_QrCodePayload payload_;
    CVX_QrContact contact_;
    std::wstring first_, second_;

    ClosingRows rows_; // the types have one to thirteen
    ControlAnchors shrinking_;
    int full_height_ = 0, picture_height_ = 0;
};

// ---- Bar codes ----

TextId MessageOf(BarcodeError error)
{
    switch (error) {
    case BarcodeError::TooLong: return text::TooLOng;
    case BarcodeError::InvalidData: return text::InvalidData;
    case BarcodeError::InvalidCheck: return text::InvalidCheck;
    case BarcodeError::InvalidOption: return text::InvalidOption;
    case BarcodeError::EncodingProblem: return text::EncodingProblem;
    // Also covers None, for bars that can't be made though no reason was given.
    default: return text::FailedToCreateCode;
    }
}

class CVX_VornBarCodeGeneratorDialog : public GeneratorDialog {
public:
    explicit CVX_VornBarCodeGeneratorDialog(CVX_VornWorkspaceUI& workspace)
        : GeneratorDialog(workspace, dialog::bar_code::Template, PreviewFlag::Filled)
    {
    }

private:
    using enum dialog::bar_code::Item;

    void BindControls() override
    {
        Size(Width, settings_.width);
        Size(Height, settings_.height);
        Choice(Type, settings_.type, {text::Code39, text::Code128, text::EAN, text::EAN128, text::UPC, text::UPCE});
        Text(Data, settings_.text);
        // The data starts as the one thing the user has to enter, so it gets the focus, and there
        // is no preview on opening.
        Item(Data).Focus();
    }

    ObjectPtr Build() override
    {
        BarcodeError error = BarcodeError::None;
        ObjectPtr bars = RenderBarcode(settings_, error);
        if (!bars)
            ShowErrorMessageById(*this, text::Error,
                                 settings_.text.empty() ? text::PleaseEnterWhatTheCodeIs : MessageOf(error));
        return bars;
    }

    CVX_BarcodeSettings settings_;
};

// ---- Puzzles ----

class CVX_VornPuzzleGeneratorDialog : public GeneratorDialog {
public:
    explicit CVX_VornPuzzleGeneratorDialog(CVX_VornWorkspaceUI& workspace)
        : GeneratorDialog(workspace, dialog::puzzle_generator::Template, PreviewFlag::Filled)
    {
        workspace.GetCurrentProject()->GetDisplayedMatSize(settings_.width, settings_.height);
        // Both counts come from the width, cut to a whole number and kept from 1 to 200: a width
        // of 12.5 gives 12 columns and 12 rows, 0.5 gives 1, and 300 gives 200.
        settings_.columns = settings_.rows = std::clamp(static_cast<int>(settings_.width), 1, most_pieces);
    }

private:
    using enum dialog::puzzle_generator::Item;
    static constexpr int most_pieces = 200; // each way

    void BindControls() override
    {
        Size(Width, settings_.width).Decimals(2);
        Size(Height, settings_.height).Decimals(2);
        Length(CornerRadius, settings_.corner_radius).Decimals(2).Arrows({0.1, 10, 0.5}).NotNegative();
        // Here the arrows' range binds typed counts too, so 500 becomes 200. The rows follow the
        // same rule.
        Number(Columns, settings_.columns).Arrows({1, most_pieces, 1}).Positive().ClampedToArrows();
        Number(Rows, settings_.rows).Arrows({1, most_pieces, 1}).Positive().ClampedToArrows();
        Number(Variance, settings_.variance, 1).Arrows({0, 100, 0.5}).NotNegative();
        // When the dialog is resized the picture takes up the new room, while the buttons keep to
        // the edges.
        Anchor({Picture}, anchor::GrowWidth | anchor::GrowHeight);
        Anchor({Frame}, anchor::GrowHeight);
        Anchor({IDOK, IDCANCEL}, anchor::MoveX | anchor::MoveY);
        Anchor({UpdatePreviewButton}, anchor::MoveY);
        // Comes last, so that the puzzle first shown is built with everything bound.
        Preview();
    }

    ObjectPtr Build() override
    {
        ObjectPtr puzzle;
        // After Cancel the result is null, even if some work was done. The preview then stays
        // empty, and on OK the dialog stays open.
        return Compute([&] { puzzle = GeneratePuzzle(settings_); }) ? std::move(puzzle) : nullptr;
    }

    CVX_PuzzleSettings settings_;
};

} // namespace

// The generators use the plain Run of DesignDialog, without asking HasOutlines, so they open
// whatever is selected.
void OnQRCode(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornQRCodeGeneratorDialog(workspace).Run();
}

void OnBarcodeGenerator(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornBarCodeGeneratorDialog(workspace).Run();
}

void OnPuzzleGenerator(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornPuzzleGeneratorDialog(workspace).Run();
}
