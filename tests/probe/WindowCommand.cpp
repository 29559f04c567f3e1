#include "probe/Amplifier.h"
#include "probe/ComponentTree.h"
#include "probe/SoundThread.h"
#include "probe/WindowDriver.h"
#include "standalone/StandaloneHolder.h"

namespace wrenamp::probe
{
namespace
{

/** The amplifier with its window, and the results of the "look" steps. */
struct Session
{
    AmpProcessor& amp;
    WindowDriver window;
    SoundThread sound;
    juce::Array<juce::var> looks;
};

using Step = std::function<void (Session&)>;

juce::File fileAt (const juce::var& path)
{
    return juce::File::getCurrentWorkingDirectory().getChildFile (path.toString());
}

std::vector<float> parseNumbers (const juce::var& list, int count)
{
    std::vector<float> numbers;
    for (int i = 0; i < list.size(); ++i)
        if (list[i].isInt() || list[i].isDouble())
            numbers.push_back (list[i]);
    if (list.size() != count || std::ssize (numbers) != count)
        throw CommandError ("not " + juce::String (count) + " numbers: " + juce::JSON::toString (list, true));
    return numbers;
}

WindowDriver::Place parsePlace (const juce::var& list)
{
    const auto numbers = parseNumbers (list, 2);
    return { numbers[0], numbers[1] };
}

/** Reads a WAV file and converts it to the sample rate of SoundThread. */
Sound readSound (const juce::File& file)
{
    const auto sound = readWav (file);
    const auto ratio = sound.sampleRate / SoundThread::sampleRate;
    const auto length = static_cast<int> (sound.samples.getNumSamples() / ratio);
    Sound played { { sound.samples.getNumChannels(), length }, SoundThread::sampleRate };
    for (int channel = 0; channel < played.samples.getNumChannels(); ++channel)
        juce::LagrangeInterpolator().process (ratio,
                                              sound.samples.getReadPointer (channel),
                                              played.samples.getWritePointer (channel),
                                              length,
                                              sound.samples.getNumSamples(),
                                              0);
    return played;
}

void savePicture (const juce::Image& picture, const juce::File& file)
{
    file.deleteFile();
    juce::FileOutputStream stream (file);
    if (! stream.openedOk() || ! juce::PNGImageFormat().writeImageToStream (picture, stream))
        throw CommandError ("cannot write " + file.getFullPathName());
}

Step parseStep (const juce::var& step, AmpProcessor& amp)
{
    const auto has = [&] (const char* what) { return step.hasProperty (what); };

    if (has ("click"))
    {
        const auto button = step["button"] == "right" ? InputSimulator::right : InputSimulator::left;
        const int count = step.getProperty ("count", 1);
        return [=, at = parsePlace (step["click"])] (Session& session) { session.window.click (at, button, count); };
    }
    if (has ("drag"))
        return [way = parseNumbers (step["drag"], 4)] (Session& session) {
            session.window.drag ({ way[0], way[1] }, { way[2], way[3] });
        };
    if (has ("hover"))
        return [at = parsePlace (step["hover"])] (Session& session) { session.window.hover (at); };
    if (has ("wheel"))
        return [turn = parseNumbers (step["wheel"], 3)] (Session& session) {
            session.window.wheel ({ turn[0], turn[1] }, juce::roundToInt (turn[2]));
        };
    if (has ("drop"))
    {
        juce::StringArray files;
        for (int i = 0; i < step["files"].size(); ++i)
            files.add (fileAt (step["files"][i]).getFullPathName());
        return [files, at = parsePlace (step["drop"])] (Session& session) { session.window.drop (at, files); };
    }
    if (has ("keys"))
        return [keys = InputSimulator::keysOf (step["keys"])] (Session& session)
        {
            session.window.hold (keys, true);
            session.window.hold (keys, false);
        };
    if (has ("type"))
        return [text = step["type"].toString()] (Session& session) { session.window.type (text); };
    if (has ("wait"))
        return [time = std::chrono::duration<double> (step["wait"])] (Session& session) { session.window.wait (time); };
    if (has ("play"))
        return [sound = readSound (fileAt (step["play"]))] (Session& session) { session.sound.play (sound); };
    if (has ("set"))
    {
        std::vector<Setting> settings;
        if (auto* values = step["set"].getDynamicObject())
            for (const auto& [id, value] : values->getProperties())
                settings.push_back (parseSetting (amp, id + "=" + value.toString()));
        return [settings] (Session&)
        {
            for (const auto& setting : settings)
                setting.apply();
        };
    }
    if (has ("size"))
        return [size = parsePlace (step["size"]).roundToInt()] (Session& session)
        { session.window.resize (size.x, size.y); };
    if (has ("picture"))
        return [file = fileAt (step["picture"])] (Session& session) { savePicture (session.window.picture(), file); };
    if (has ("look"))
        return [] (Session& session)
        {
            const auto& window = session.window.getWindow();
            session.looks.add (object ({ { "editor", juce::Array<juce::var> { window.getWidth(), window.getHeight() } },
                                         { "components", describeComponents (window) },
                                         { "parameters", parametersOf (session.amp) },
                                         { "state", stateOf (session.amp) } }));
        };
    throw CommandError ("no such step: " + juce::JSON::toString (step, true));
}

std::vector<Step> parseScript (const juce::File& file, AmpProcessor& amp)
{
    const auto script = juce::JSON::parse (file);
    if (! script.isArray())
        throw CommandError ("not a list of steps: " + file.getFullPathName());

    std::vector<Step> steps;
    for (const auto& step : *script.getArray())
        steps.push_back (
            [modifiers = InputSimulator::keysOf (step["with"]), act = parseStep (step, amp)] (Session& session)
            {
                session.window.hold (modifiers, true);
                act (session);
                session.window.hold (modifiers, false);
            });
    return steps;
}

} // namespace

juce::var runWindow (const Arguments& arguments)
{
    const Home home (arguments);
    const auto processor = juce::createPluginFilterOfType (juce::AudioProcessor::wrapperType_Standalone);
    auto& amp = dynamic_cast<AmpProcessor&> (*processor);
    amp.setRateAndBufferSizeDetails (SoundThread::sampleRate, SoundThread::blockSize);
    amp.prepareToPlay (SoundThread::sampleRate, SoundThread::blockSize);
    loadState (amp, arguments);

    const auto steps = parseScript (arguments.file (0), amp);
    const auto size = juce::StringArray::fromTokens (arguments.option ("size", {}), "x", {});

    Session session { amp, WindowDriver (amp), SoundThread (amp), {} };
    if (! size.isEmpty())
        session.window.resize (size[0].getIntValue(), size[1].getIntValue());
    session.window.show();

    const auto settle = [&] { session.window.settle ([&] { return amp.isIdle(); }); };
    settle();
    for (const auto& step : steps)
    {
        step (session);
        settle();
    }

    saveState (amp, arguments);
    return object ({ { "looks", session.looks } });
}

} // namespace wrenamp::probe
