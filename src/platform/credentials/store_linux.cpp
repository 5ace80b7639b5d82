/*
 * Keeps one secret in the keyring of the desktop through the blocking calls of libsecret. The
 * constructor builds the attributes for service and account once, and each call finds the item by
 * them. All calls share one cancellable, which is how cancel reaches a call that blocks on another
 * thread. Where the keyring seems to hold nothing, load and erase confirm it with a search before
 * they say so.
 */
#include "platform/credentials/store.h"

#include <libsecret/secret.h>

namespace vh::credstore {
namespace {

// Takes the error of one call.
class Fault {
  public:
    Fault() = default;
    Fault(const Fault&) = delete;
    Fault& operator=(const Fault&) = delete;
    ~Fault() { g_clear_error(&error); }

    // GLib wants the pointer to be null when a call begins, so each call gets a Fault of its own.
    GError** out() { return &error; }
    explicit operator bool() const { return error != nullptr; }

  private:
    GError* error = nullptr;
};

// The deleter is a type without state, so a Held is as small as a pointer; unique_ptr does not
// call it for null.
template <class T, auto release>
using Held = std::unique_ptr<T, decltype([](T* object) { release(object); })>;

class Keyring final : public Store {
  public:
    explicit Keyring(const Slot& slot)
        : label(slot.service + ": " + slot.account),
          attributes(secret_attributes_build(schema.get(), "service", slot.service.c_str(), "account",
                                             slot.account.c_str(), nullptr)) {}

    std::string name() const override { return "SYSTEM KEYRING"; }

    std::string probe() override {
        // Without a session, a bus on which nobody keeps secrets would pass.
        const Held<SecretService, g_object_unref> service(
            secret_service_get_sync(SECRET_SERVICE_OPEN_SESSION, cancelled.get(), nullptr));
        // The pointer is also null when the call was cancelled, which then reads as no store.
        return service ? "" : noStore;
    }

    Loaded load(Secret& key) override {
        Fault fault;
        // secret_password_free clears the memory before it is given back.
        const Held<gchar, secret_password_free> found(
            secret_password_lookupv_sync(schema.get(), attributes.get(), cancelled.get(), fault.out()));
        // Nothing needs both a look-up without error and a search without a match. A locked
        // keyring that holds the secret therefore gives Failed.
        if (!found) return !fault && surelyEmpty() ? Loaded::Nothing : Loaded::Failed;
        key = Secret(found.get());
        return Loaded::Found;
    }

    bool store(const Secret& key) override {
        return secret_password_storev_sync(schema.get(), attributes.get(), SECRET_COLLECTION_DEFAULT,
                                           label.c_str(), key.c_str(), cancelled.get(), nullptr);
    }

    bool erase() override {
        Fault fault;
        // The result is not used, since false may only mean that there was nothing to remove. The
        // error and the search decide.
        secret_password_clearv_sync(schema.get(), attributes.get(), cancelled.get(), fault.out());
        return !fault && surelyEmpty();
    }

    // Nothing resets the cancellable, so later calls end at once as well.
    void cancel() override { g_cancellable_cancel(cancelled.get()); }

  private:
    // A locked keyring answers look-ups and removals just as an empty one does. Only a search tells them
    // apart.
    bool surelyEmpty() {
        Fault fault;
        // The flags ask for all matches but not for unlocking, so locked items are listed without
        // a prompt.
        GList* const items = secret_password_searchv_sync(schema.get(), attributes.get(), SECRET_SEARCH_ALL,
                                                          cancelled.get(), fault.out());
        // A failed search counts as not empty, so that an error never passes for a missing secret.
        const bool empty = !items && !fault;
        g_list_free_full(items, g_object_unref);
        return empty;
    }

    // Must stay above the attributes: members are initialised in the order of their declaration,
    // and the attributes are built from the schema.
    const Held<SecretSchema, secret_schema_unref> schema{secret_schema_new(
        "org.freedesktop.Secret.Generic", SECRET_SCHEMA_DONT_MATCH_NAME, "service",
        SECRET_SCHEMA_ATTRIBUTE_STRING, "account", SECRET_SCHEMA_ATTRIBUTE_STRING, nullptr)};
    const std::string label;
    const Held<GHashTable, g_hash_table_unref> attributes;
    const Held<GCancellable, g_object_unref> cancelled{g_cancellable_new()};
};

}  // namespace

std::unique_ptr<Store> system(const Slot& slot) { return std::make_unique<Keyring>(slot); }

}  // namespace vh::credstore
