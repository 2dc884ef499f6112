#include "Vornick-core/accounts/sign_in.h"

#include "Vornick-core/error.h"
#include "base/cancelled.h"
#include "base/services.h"
#include "tillvane/msa/msa.h"

namespace Vornick_core {

json::Fields SignInCode::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&SignInCode::user_code>("user_code"),
        json::required<&SignInCode::verification_uri>("verification_uri"),
        json::required<&SignInCode::message>("message"),
    };
    return {"AuthEvent::Code", fields};
}

json::Fields SignInDone::json_fields() {
    static constexpr json::Field fields[] = {json::required<&SignInDone::store>("store")};
    return {"AuthEvent::Done", fields};
}

json::Fields SignInFailed::json_fields() {
    static constexpr json::Field fields[] = {json::required<&SignInFailed::message>("message"),
                                             json::sparse<&SignInFailed::code>("code")};
    return {"AuthEvent::Error", fields};
}

static SignInFailed failed(const std::exception& error) {
    const std::string_view code = base::error_code(error);
    return {error.what(), code.empty() ? std::nullopt : std::optional<std::string>(code)};
}

void MicrosoftSignIn::start(Report report) {
    thread_ = {};  // ends the older one and waits until it has gone
    thread_ = std::jthread([this, report = std::move(report)](const std::stop_token& stop) { run(report, stop); });
}

void MicrosoftSignIn::run(const Report& report, const std::stop_token& stop) {
    try {
        report(SignInDone{sign_in(report, stop)});
    } catch (const base::Cancelled&) {
    } catch (const tillvane::msa::AuthError& error) {
        report(failed(AuthError(error.what())));
    } catch (const std::exception& error) { report(failed(error)); }
}

AccountStore MicrosoftSignIn::sign_in(const Report& report, const std::stop_token& stop) {
    const std::string application = base::service("ms-application-id");
    if (application.empty())
        throw CoreError(
            "This launcher was built without a Microsoft application id, so it cannot sign in with "
            "Microsoft. Offline accounts work.",
            "no-application");
    const auto flow = tillvane::msa::Auth{application}.request_device_code(stop);
    report(SignInCode{flow.user_code(), flow.verification_uri(), flow.message()});
    return accounts_.add_microsoft(flow.wait(stop));
}

}  // namespace Vornick_core
