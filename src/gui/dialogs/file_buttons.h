// Buttons with which users manage what a file dialog shows. They belong to the control below which they are.
#pragma once

#include "gui/items/directory_tree.h"
#include "gui/items/file_list.h"

/// "Create", "Rename" and "Delete" for the selected folder, and ways to the usual places when the tree shows
/// everything.
void AddFolderButtons(TwDirectoryTreeControl& tree);
/// "Rename" and "Delete" for the selected file.
void AddFileButtons(TwFileListBox& list);
