#pragma once

#include "gui/core/window.h"
#include "gui/dialogs/file_choice.h"
#include "gui/dialogs/file_selector.h"
#include "gui/system/task.h"

#include <memory>

class TwButton;
class TwEdit;
class TwMenu;

/// What `TwFileDialog` asks for.
struct TwFileQuestion {
    TwString title = {};
    TwString name = {}; // under which the dialog remembers folder, file and type for the next time
    bool saves = false;
    std::vector<TwFileType> types = {}; // none: all files
    TwString folder = {};               // where it begins, in place of the one that it remembers
    TwFileForm form = {};
    /// Fills an area of the caller's own, below the files. What its controls hold is remembered, too.
    std::function<void(TwContainer&)> addControls = {};
};

/// Asks for a file to open, or for a name to save to. It only ends with a file that exists, or with one that
/// may be written: the user has been asked whether to replace what is there.
///
/// Most callers wait for the answer with `AskForFile`.
class TwFileDialog : public TwWindow {
public:
    TwFileDialog(TwWindow& owner, const TwFileQuestion& question);
    ~TwFileDialog() override;

    /// After it has ended with "Ok".
    TwString GetFilePath() const;

private:
    void CreateNameRow();
    TwString GetFileName() const;
    void ApplyType();
    void SetFileName(const TwString& name);
    void EnterPath();
    TwTask<> Accept();
    TwTask<> Confirm();
    void ShowTypes();
    void ShowPath();
    void OnFileFocused();
    void OnFileExecuted();

    bool SaveState(TwXMLItem& state) override;
    void RestoreState(const TwXMLItem& state) override;

    TwFileChoice choice_;
    const bool hasFolder_; // given by the caller
    TwEdit* path_;
    TwFileSelector* selector_;
    TwEdit* fileName_ = nullptr; // only for saving
    TwButton* type_ = nullptr;
    TwContainer* custom_ = nullptr;
    std::unique_ptr<TwMenu> typeMenu_;
    TwTasks tasks_;
};

/// In front of the owner. The answer is empty when the user cancels.
TwTask<std::optional<TwString>> AskForFile(TwWindow& owner, TwFileQuestion question);
