#pragma once

#include "core/string.h"
#include "io/xml.h"
#include "platform/file.h"
#include "platform/lock.h"

#include <functional>
#include <memory>
#include <string_view>

/// All presets of a kind as they were at some moment: the root folder of the presets file. Nobody changes it,
/// so any thread may read it for as long as it likes.
using TwPresets = std::shared_ptr<const TwXMLItem>;

/// What the presets file of that name holds for whoever has not stored any presets yet; empty for nothing.
/// The finished plug-in sets it.
extern std::string_view (*GetStarterPresets)(const TwString& name);

/// The presets file of one kind. Everything in this process that shows or changes these presets shares one
/// such object, and other processes work on the same file.
///
/// The file holds "preset" elements and, to any depth, "Directory" elements with more of them; see
/// presets/tree.h. No call here reaches back into the rest of the plug-in, so any lock may be held. But all
/// of them may wait for the disk: never call them on the audio thread or while it waits for a lock.
class TwPresetDocument {
public:
    /// The file is called `name` + "presets.xml".
    static std::shared_ptr<TwPresetDocument> Get(const TwString& name);

    /// What the file holds now, or the starter presets while there is no file, or one without a byte. Empty,
    /// but never null, when it cannot be read.
    TwPresets Read();
    /// Tells the user when the file cannot be read, or not to its end; otherwise empty. It is never
    /// overwritten.
    TwString DescribeDamage();

    /// The only way to change presets. `change` gets what the file holds now, and when it returns true the
    /// file is replaced by what it has made of that. Meanwhile nobody else changes the file. When anything is
    /// thrown, by `change` or because the file cannot be written, nothing has changed.
    ///
    /// Returns the presets after that: the very elements that `change` has worked with. Elements of other
    /// states are found again with `FindFolderAgain` and `FindPresetAgain`.
    TwPresets Change(const std::function<bool(TwXMLItem& root)>& change);

    const TwString name;

private:
    explicit TwPresetDocument(const TwString& name);

    enum class State { Unread, Missing, Loaded, Damaged, Unreadable };
    struct Content {
        TwPresets presets;
        State state;
    };

    TwString GetPath() const;
    Content Refresh();
    void MergeOlderFile();
    TwPresets ChangeFile(const std::function<bool(TwXMLItem& root)>& change);
    TwPresets MakeEmpty() const;
    TwPresets MakeStarters() const;

    platform::Lock writing_; // one change at a time; taken before the other lock
    platform::Lock lock_;    // guards what follows
    Content content_;
    platform::FileInfo stamp_{}; // of the file that the content was read from or written to
};
