#pragma once

#include "platform/OwnFiles.h"

#include <functional>
#include <memory>

namespace mossgate::appkit
{

/** Asks a release web service for the newest version, on a thread of its own, and remembers what it saw. */
class UpdateChecker final : private juce::Thread, private juce::AsyncUpdater
{
public:
    /** One web request. Only cancel() may be called while another thread is inside one of the others. */
    class Request
    {
    public:
        virtual ~Request() = default;
        virtual bool connect() = 0;
        virtual int statusCode() = 0;
        virtual int read (void* buffer, int maxBytes) = 0; // 0 or less: nothing more comes
        virtual bool isComplete() = 0;
        virtual void cancel() = 0;
    };

    using RequestFactory =
        std::function<std::unique_ptr<Request> (const juce::URL&, const juce::String& headers, int timeoutMs)>;

    struct Config
    {
        juce::String product;
        juce::String currentVersion;
        juce::String downloadPage;

        // The makers' release service is asked when there is an identifier for it, else the code-hosting service.
        juce::String serviceProduct;
        juce::String serviceBase;
        juce::String repository; // owner/name
        juce::String tagPrefix;  // of this product's releases, in a repository of several

        std::function<wrenamp::platform::SafePropertiesFile*()> store; // the file that remembers, or none
        juce::String lastSeenKey { "updateLastSeenLatest" };
        juce::String lastCheckKey { "updateLastCheckEpoch" };
        juce::String autoCheckKey { "updateAutoCheck" };
        juce::int64 intervalMs = 24 * 60 * 60 * 1000;
        int timeoutMs = 5000;

        RequestFactory requestFactory; // none: the web
    };

    struct Result
    {
        bool ok = false; // a valid answer came
        bool newer = false;
        juce::String version;
        juce::String url;
        juce::String text;
        bool reached = false; // the service could be connected to
    };

    using Callback = std::function<void (const Result&)>;

    explicit UpdateChecker (Config);
    ~UpdateChecker() override;

    /** Starts a check, or joins the one that runs. Only the callback given last is called, on the message thread. */
    void check (Callback);

    /** Once a day, unless the user does not want it. */
    void checkIfDue();

    /** A newer release is remembered from an earlier check. */
    bool newerReleaseKnown() const;

    const Config& getConfig() const noexcept { return config; }

    /** The host that is asked; empty when none is set up, and then every check fails. */
    juce::String releaseHost() const;

private:
    void run() override;
    void handleAsyncUpdate() override;

    Result askService();
    std::string fetch (const juce::URL&, const juce::String& accepted, bool& reached, bool& complete);
    void remember (const Result&);
    wrenamp::platform::SafePropertiesFile* openStore() const;

    const Config config;
    Callback callback;
    Result result; // the checker thread's while it runs, else the message thread's

    juce::CriticalSection requestLock;
    Request* request = nullptr; // in flight
};

} // namespace mossgate::appkit
