// Forms of value controls, as tables.
#pragma once

#include "core/sync.h"
#include "gui/core/caption_button.h"
#include "gui/values/value_kinds.h"

/// A variable that the audio thread uses under a lock, as controls need it.
template<class T> class GuardedVariable : public TwObject {
public:
    /// Both stay the owner's, who may exchange the lock.
    GuardedVariable(T& variable, TwSynchronizer* const& lock) : variable_(variable), lock_(lock) {}

    operator T() const {
        const TwLockGuard guard(lock_);
        return variable_;
    }
    GuardedVariable& operator=(const T& value) {
        const TwLockGuard guard(lock_);
        variable_ = value;
        return *this;
    }

private:
    T& variable_;
    TwSynchronizer* const& lock_;
};

/// For values of controls that live as long as `user`, which may see the variable as another type.
template<class Shown, class T>
TwLinkedValue<Shown> LinkGuardedAs(TwControl& user, T& variable, TwSynchronizer* const& lock) {
    auto guarded = std::make_unique<GuardedVariable<T>>(variable, lock);
    const TwLinkedValue<Shown> link(guarded.get());
    user.AddOwnedObject(std::move(guarded));
    return link;
}
template<class T> TwLinkedValue<T> LinkGuarded(TwControl& user, T& variable, TwSynchronizer* const& lock) {
    return LinkGuardedAs<T>(user, variable, lock);
}

struct ValueRow {
    enum Kind : uint8_t { Percents, Degrees, Time, Volume };

    const char *name, *caption, *help;
    Kind kind;
    double minimum, maximum, initial;
};

/// With the variable that it changes.
template<class Settings> struct SettingRow : ValueRow { double Settings::*setting; };

std::unique_ptr<TwValue> CreateValue(const ValueRow& row, const TwLinkedValue<double>& link);
/// As `CreateValueControl`.
TwControlValue* AddValueRow(TwControl* parent, TwValueControlKind kind, const ValueRow& row,
                            const TwLinkedValue<double>& link);

template<class Settings, size_t Count, class Added>
void AddSettingRows(TwControl* parent, TwValueControlKind kind, const SettingRow<Settings> (&rows)[Count],
                    Settings& settings, TwSynchronizer* const& lock, const Added& added) {
    for (const SettingRow<Settings>& row : rows)
        added(AddValueRow(parent, kind, row, LinkGuarded(*parent, settings.*row.setting, lock)));
}

/// A translated text in one line.
TwContent MakeLabel(const char* text);

/// For panels with a switch: the panel itself stays as it is.
void SetContentsEnabled(TwControl& panel, bool enabled);
