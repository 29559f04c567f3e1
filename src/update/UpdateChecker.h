#pragma once

#include "platform/SafePropertiesFile.h"

#include <functional>
#include <memory>

namespace mossgate::appkit
{

/** Asks a web service for the newest release, on a background thread, and saves the result in a settings file. */
class UpdateChecker final : private juce::Thread, private juce::AsyncUpdater
{
public:
    /** A web request. All functions must be called from the same thread, except cancel(), which is thread-safe. */
    class Request
    {
    public:
        virtual ~Request() = default;
        virtual bool connect() = 0;
        virtual int statusCode() = 0;
        virtual int read (void* buffer, int maxBytes) = 0; // returns 0 or less at the end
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

        // If `serviceProduct` is set, the vendor's release service is asked, otherwise the code-hosting service.
        juce::String serviceProduct;
        juce::String serviceBase;
        juce::String repository; // owner/name
        juce::String tagPrefix;  // for a repository with several products: start of this product's tags

        std::function<wrenamp::platform::SafePropertiesFile*()> store; // returns the settings file, or nullptr
        juce::String lastSeenKey { "updateLastSeenLatest" };
        juce::String lastCheckKey { "updateLastCheckEpoch" };
        juce::String autoCheckKey { "updateAutoCheck" };
        juce::int64 intervalMs = 24 * 60 * 60 * 1000;
        int timeoutMs = 5000;

        RequestFactory requestFactory; // for tests; empty: real web requests
    };

    struct Result
    {
        bool ok = false; // the response was valid
        bool newer = false;
        juce::String version;
        juce::String url;
        juce::String text;
        bool reached = false; // the service could be connected to
    };

    using Callback = std::function<void (const Result&)>;

    explicit UpdateChecker (Config);
    ~UpdateChecker() override;

    /** Starts a check unless one is running already. The latest callback gets the result, on the message thread. */
    void check (Callback);

    /** Starts a check if the last one is at least `Config::intervalMs` old, unless the user has switched automatic
        checks off. */
    void checkIfDue();

    /** Returns true when an earlier check has found a newer release. */
    bool newerReleaseKnown() const;

    const Config& getConfig() const noexcept { return config; }

    /** Returns the host of the web service. Empty when the configuration names none: every check then fails. */
    juce::String releaseHost() const;

private:
    struct Response
    {
        bool isReached = false;  // the service could be connected to
        bool isComplete = false; // the whole body was received
        std::string body;        // empty unless the service answered with status 200
    };

    void run() override;
    void handleAsyncUpdate() override;

    Result askService();
    Response fetch (const juce::URL&, const juce::String& acceptedTypes);
    void saveResult (const Result&);
    wrenamp::platform::SafePropertiesFile* openStore() const;

    const Config config;
    Callback callback;
    Result result; // written by the background thread, read by the message thread after that thread has ended

    juce::CriticalSection requestLock;
    Request* request = nullptr; // the running request
};

} // namespace mossgate::appkit
