#pragma once

#include "core/event.h"
#include "core/string.h"

#include <atomic>
#include <cstdint>

class TwAudioPlugin;

/// "a - b"; an empty part leaves the other one alone.
TwString JoinWithDash(const TwString& a, const TwString& b);

/// One unit of the host's parameter list: it stands for a run of neighbouring host parameters, each a number from
/// 0 to 1, and knows what they mean.
///
/// The plug-in's table owns the adapters, gives them their place and calls them with sub-indices below `count`.
/// Values may be set on the audio thread. Texts may be asked for on any thread and change nothing.
class TwAutomationAdapter : public TwEventTarget {
public:
    enum Type { Float = 1, Int = 2, Enum = 3, Switch = 4 };

    /// `silent`: the value is stored and nobody is told.
    virtual void SetParameter(int /*sub*/, double /*value*/, bool /*silent*/) {}
    void SetParameterIfChanged(int sub, double value, bool silent);
    virtual double GetParameter(int /*sub*/) { return 0.0; }
    virtual TwString GetParameterName(int /*sub*/) { return {}; }
    virtual TwString GetParameterFullName(int /*sub*/) { return section; }
    virtual TwString GetParameterValueName(int /*sub*/) { return {}; }
    virtual TwString GetParameterValueNameFrom01(int /*sub*/, double /*value*/) { return {}; }
    virtual double ParseParameterValueName(int sub, const TwString& text);
    virtual TwString GetParameterUnitsName(int /*sub*/) { return {}; }
    /// Interpolated parameters are ramped within a block.
    virtual bool IsParameterInterpolated(int /*sub*/) { return false; }
    /// While on, sets go to a second value that starts at the present one.
    virtual void SetParameterInterpolating(int /*sub*/, bool /*on*/) {}
    virtual int GetParameterType(int /*sub*/) { return Float; }
    virtual double GetParameterDefaultValue(int /*sub*/) { return 0.5; }
    /// A change needs the effect's `Update`, which costs.
    virtual bool ReplansEffect(int /*sub*/) { return false; }
    virtual bool IsRandomizable() { return true; }
    virtual void Randomize(double amount);

    // For an open editor.
    virtual void ConnectEditor() {}
    virtual void UpdateEditor() {}

    // Reports to the host. Without an owner they do nothing.
    void SendAutomation(int sub);
    void SendAutomationValue(int sub, double value);
    /// Moves the value a little first, for hosts that skip unchanged ones.
    void SendAutomationValueWithChange(int sub, double value);
    void SendAllAutomation();

    TwAudioPlugin* owner = nullptr;
    int32_t count = 1;
    int32_t firstIndex = 0;
    bool temporary = false;
    TwString prefix;  // goes before the identifiers: "LFO 1"
    TwString section; // first part of the full name
    uint32_t tag = 0; // the table is sorted by it
    /// The editor has to show this adapter's value again.
    std::atomic<bool> editorOutdated = false;
};
