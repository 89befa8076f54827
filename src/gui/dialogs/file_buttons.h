// Buttons with which users manage what a file dialog shows. They belong to the control below which they are.
#pragma once

#include "gui/items/directory_tree.h"
#include "gui/items/file_list.h"

struct TwFileButtonsLook {
    bool isFlat = false;        // without background
    TwLayout* layout = nullptr; // of that control, in place of a row at its end
};

/// "Create", "Rename" and "Delete" for the selected folder, and ways to the usual places when the tree shows
/// everything.
void AddFolderButtons(TwDirectoryTreeControl& tree, TwFileButtonsLook look = {});
/// "Rename" and "Delete" for the selected file.
void AddFileButtons(TwFileListBox& list, TwFileButtonsLook look = {});
