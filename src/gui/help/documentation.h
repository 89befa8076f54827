#pragma once

#include "core/string.h"

#include <functional>
#include <vector>

class TwControl;
class TwWindow;

/// Writes a page for web browsers with what the help says about a control and all that lies in it, and with
/// pictures of them in the folder "images" beside it. Begin, end and look of the page are those of the
/// module's documentation files.
///
/// `others` make further windows that get chapters of their own; each has to live until the next one is made.
/// Then all pages of tabs are in it, not only those that are shown.
/// Throws when a file cannot be written.
void GenerateDocumentation(TwControl& control, const TwString& path,
                           const std::vector<std::function<TwWindow*()>>& others = {});

/// The markup of help texts as that of web pages.
TwString ConvertHelpTextToHtml(TwString text);
