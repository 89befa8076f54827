#pragma once

class TwWindow;

/// Gives an editor, and those of its controls that need more than a sentence, their help from the
/// documentation files. Where a file is missing they keep what they have.
void SetDocumentationTexts(TwWindow& editor);
