/*
 * Keeps a bare copy of a repository through libgit2, reads files from one branch of it, and sends
 * new commits back. Constructing a Clone opens or makes the copy and fetches the branch; reading
 * then works on the local branch. commit() stores a commit in State without moving the branch, and
 * push() sends it and moves the branch once the host has accepted it. with_clone() wraps this and
 * starts again from an empty folder when the copy seems to be at fault, while count_files() and
 * read_file() look into a copy without fetching.
 */
#include "Vornick-core/sharing/git.h"

#include "Vornick-core/sharing/git_exchange.h"
#include "base/cancelled.h"
#include "base/digest.h"
#include "base/text.h"
#include "base/threads.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include <git2.h>

namespace Vornick_core::git {
namespace {

template <auto free>
struct Free {
    template <class T>
    void operator()(T* object) const {
        free(object);
    }
};
using Repository = std::unique_ptr<git_repository, Free<git_repository_free>>;
using Config = std::unique_ptr<git_config, Free<git_config_free>>;
using RemoteHandle = std::unique_ptr<git_remote, Free<git_remote_free>>;
using Reference = std::unique_ptr<git_reference, Free<git_reference_free>>;
using Index = std::unique_ptr<git_index, Free<git_index_free>>;
using Tree = std::unique_ptr<git_tree, Free<git_tree_free>>;
using CommitHandle = std::unique_ptr<git_commit, Free<git_commit_free>>;
using Signature = std::unique_ptr<git_signature, Free<git_signature_free>>;
using Entry = std::unique_ptr<git_tree_entry, Free<git_tree_entry_free>>;
using Blob = std::unique_ptr<git_blob, Free<git_blob_free>>;
using Objects = std::unique_ptr<git_odb, Free<git_odb_free>>;

// Ignored files, changed line ends, other addresses: what people configure for their own work would change a pack.
void prepare_library() {
    static std::once_flag once;
    // Has to come before other calls of libgit2, and the search paths before a repository is
    // opened, because its configuration is loaded from them. The constructor of Clone, look_into()
    // and file_id() therefore begin with it.
    std::call_once(once, [] {
        git_libgit2_init();
        for (const int level :
             {GIT_CONFIG_LEVEL_PROGRAMDATA, GIT_CONFIG_LEVEL_SYSTEM, GIT_CONFIG_LEVEL_XDG, GIT_CONFIG_LEVEL_GLOBAL})
            git_libgit2_opts(GIT_OPT_SET_SEARCH_PATH, level, "");
        git_libgit2_opts(GIT_OPT_SET_OWNER_VALIDATION, 0);  // some disks give all files to root
    });
}

// Calls a function of libgit2 whose first parameter takes the object that it makes.
template <class Handle, class Make, class... Arguments>
Handle make(Make function, Arguments... arguments) {
    // make<Blob>(git_blob_lookup, repository, id) calls git_blob_lookup(&object, repository, id).
    // The handle takes the object only after check() has passed the result.
    typename Handle::pointer object = nullptr;
    check(function(&object, arguments...));
    return Handle(object);
}

std::string hex(const git_oid& id) { return base::hex({reinterpret_cast<const char*>(id.id), GIT_OID_RAWSZ}); }

std::string head_of(const std::string& branch) { return "refs/heads/" + branch; }
// Named after the commit itself, so the mere existence of this reference marks a commit as made by
// this copy. is_own() relies on that.
std::string outgoing(const git_oid& commit) { return "refs/outgoing/" + hex(commit); }

// The result points at the caller's pointer, hence the reference parameter. Both the pointer and
// the string behind it must outlive the array.
git_strarray one(char*& text) { return {&text, 1}; }

constexpr const char* address_key = "remote.origin.url";

// Nothing when there is none, it is damaged, or a copy of another repository.
Repository open(const fs::path& folder, const std::string& url) {
    git_repository* found = nullptr;
    // Without NO_SEARCH libgit2 would go up through the parent folders and might open a repository
    // that merely surrounds this one.
    if (git_repository_open_ext(&found, folder.c_str(), GIT_REPOSITORY_OPEN_NO_SEARCH, nullptr) != 0) return nullptr;
    Repository repository(found);
    // Strings can be read by pointer only from a snapshot, and `known` belongs to it, so the
    // snapshot must live until the comparison is done.
    const auto config = make<Config>(git_repository_config_snapshot, found);
    const char* known = nullptr;
    if (git_config_get_string(&known, config.get(), address_key) != 0 || url != known) return nullptr;
    return repository;
}

Repository open_or_make(const fs::path& folder, const std::string& url) {
    if (auto known = open(folder, url)) return known;
    std::error_code ignored;
    fs::remove_all(folder, ignored);
    with_io_errors([&] { base::create_folders(folder); });
    // The 1 makes the repository bare: refs and objects lie directly in the folder, with no
    // working files.
    auto repository = make<Repository>(git_repository_init, folder.c_str(), 1u);
    const auto config = make<Config>(git_repository_config, repository.get());
    // Looking for what files have in common takes longer than sending it twice.
    check(git_config_set_int64(config.get(), "pack.windowMemory", 1));
    // Written last, so a copy whose making broke off has no address. open() then turns it down and
    // it is made anew.
    check(git_config_set_string(config.get(), address_key, url.c_str()));
    return repository;
}

std::optional<git_oid> tip_of(git_repository* repository, const std::string& branch) {
    git_oid id;
    if (git_reference_name_to_id(&id, repository, head_of(branch).c_str()) != 0) return std::nullopt;
    return id;
}

// A few KB of a repository can name the same folder or file any number of times, or unpack to any size.
constexpr std::size_t most_entries = 200'000, longest_path = 1000;
// 512 << 20 is 2^29 and still fits an int; 16 << 30 is 2^34 and does not, so it is widened before
// the shift.
constexpr std::uint64_t largest_object = 512 << 20, most_bytes = std::uint64_t(16) << 30;

void refuse() { throw HostError("the repository holds more than a modpack can"); }

// Takes the size from the object's header, so that an object too large is refused before its
// contents are asked for.
std::uint64_t checked_size(git_odb* objects, const git_oid& id) {
    std::size_t size = 0;
    git_object_t type;
    check(git_odb_read_header(&size, &type, objects, &id));
    if (size > largest_object) refuse();
    return size;
}

void check_size(git_repository* repository, const git_oid& id) {
    checked_size(make<Objects>(git_repository_odb, repository).get(), id);
}

Tree tree_of(git_repository* repository, const git_oid& commit) {
    const auto object = make<CommitHandle>(git_commit_lookup, repository, &commit);
    // The root folder is an object like the others but no entry of the walk, so its size has to be
    // checked here, before it is loaded.
    check_size(repository, *git_commit_tree_id(object.get()));
    return make<Tree>(git_commit_tree, object.get());
}

// What git_tree_walk() collects. The sums count every visit, not every object: a folder that is
// named ten times adds its files ten times, which is how a small repository that unfolds endlessly
// reaches the limits.
struct Walk {
    Objects objects;
    std::map<std::string, std::string> files = {};
    std::size_t entries = 0;
    std::uint64_t bytes = 0;
    std::exception_ptr failure = {};

    void add(const char* folder, const git_tree_entry* entry) {
        const git_object_t type = git_tree_entry_type(entry);
        // Leaves out submodules, whose commits belong to another repository.
        if (type != GIT_OBJECT_BLOB && type != GIT_OBJECT_TREE) return;
        const git_oid& id = *git_tree_entry_id(entry);
        // The folder comes with its slash, as "mods/", so "mods/" and "a.toml" give "mods/a.toml".
        std::string path = std::string(folder) + git_tree_entry_name(entry);
        bytes += checked_size(objects.get(), id);
        if (++entries > most_entries || path.size() > longest_path || bytes > most_bytes) refuse();
        if (type == GIT_OBJECT_BLOB) files.emplace(std::move(path), hex(id));
    }
};

std::map<std::string, std::string> files_of(git_repository* repository, const std::string& branch) {
    const auto tip = tip_of(repository, branch);
    if (!tip) return {};
    Walk walk{make<Objects>(git_repository_odb, repository)};
    // Captures nothing, because libgit2 takes a plain function pointer; the Walk comes through
    // `data`. An exception must not cross the C code, so it is kept in `failure` and the walk is
    // ended with GIT_EUSER.
    const auto add = [](const char* folder, const git_tree_entry* entry, void* data) {
        auto& to = *static_cast<Walk*>(data);
        try {
            to.add(folder, entry);
            return 0;
        } catch (...) {
            to.failure = std::current_exception();
            return static_cast<int>(GIT_EUSER);
        }
    };
    // In this order a folder is passed to add() before it is opened, so its size is checked before
    // it is loaded.
    const int result = git_tree_walk(tree_of(repository, *tip).get(), GIT_TREEWALK_PRE, add, &walk);
    // Comes before check(), which would otherwise report the broken-off walk instead of its cause.
    if (walk.failure) std::rethrow_exception(walk.failure);
    check(result);
    return std::move(walk.files);
}

// Nothing when there is no such file.
Blob blob_of(git_repository* repository, const std::string& branch, const std::string& path) {
    const auto tip = tip_of(repository, branch);
    if (!tip) return nullptr;
    git_tree_entry* found = nullptr;
    const int result = git_tree_entry_bypath(&found, tree_of(repository, *tip).get(), path.c_str());
    if (result == GIT_ENOTFOUND) return nullptr;
    check(result);
    // The entry found by path is a copy of its own that has to be freed; it outlives the tree,
    // which was a temporary.
    const Entry entry(found);
    if (git_tree_entry_type(found) != GIT_OBJECT_BLOB) return nullptr;
    check_size(repository, *git_tree_entry_id(found));
    return make<Blob>(git_blob_lookup, repository, git_tree_entry_id(found));
}

// The view is valid only as long as the blob. file_of() therefore copies it, and the read() with a
// callback keeps the blob until the callback returns.
std::string_view bytes_of(const Blob& blob) {
    return {static_cast<const char*>(git_blob_rawcontent(blob.get())),
            static_cast<std::size_t>(git_blob_rawsize(blob.get()))};
}

std::optional<std::string> file_of(git_repository* repository, const std::string& branch, const std::string& path) {
    const Blob blob = blob_of(repository, branch, path);
    return blob ? std::optional<std::string>(bytes_of(blob)) : std::nullopt;
}

// Nothing when there is no readable copy in the folder.
template <class Look>
auto look_into(const fs::path& folder, Look look) -> decltype(look(nullptr)) {
    prepare_library();
    git_repository* repository = nullptr;
    if (git_repository_open_ext(&repository, folder.c_str(), GIT_REPOSITORY_OPEN_NO_SEARCH, nullptr) != 0) return {};
    const Repository owned(repository);
    // A copy that fails while being read counts like none: the caller gets an empty value, 0 from
    // count_files() or nothing from read_file().
    try {
        return look(repository);
    } catch (const Error&) { return {}; }
}

}  // namespace

struct Clone::State {
    Repository repository;
    Remote remote;
    std::stop_token stop;
    std::optional<git_oid> commit = {};  // not pushed yet

    RemoteHandle host() const {
        git_remote_create_options options = GIT_REMOTE_CREATE_OPTIONS_INIT;
        options.repository = repository.get();
        options.flags = GIT_REMOTE_CREATE_SKIP_INSTEADOF;  // looking for it leaks memory
        return make<RemoteHandle>(git_remote_create_with_opts, remote.url.c_str(), &options);
    }
    void set_branch(const git_oid& commit_id) const {
        // The 1 lets the reference replace an existing branch.
        make<Reference>(git_reference_create, repository.get(), head_of(remote.branch).c_str(), &commit_id, 1, nullptr);
    }
    git_oid write(const packwiz::PackFile&) const;
};

Clone::Clone(const fs::path& folder, Remote remote, std::stop_token stop) {
    prepare_library();
    base::throw_if_cancelled(stop);
    // std::move() only casts here. The remote is moved when the State is built, after
    // open_or_make() has read its address.
    state_ = std::make_unique<State>(open_or_make(folder, remote.url), std::move(remote), std::move(stop));
    const std::string name = head_of(state_->remote.branch);
    std::error_code ignored;
    base::remove_leftovers(folder);  // of a process that was killed
    // A lock that was left behind would keep the fetch from updating the branch. Removing it
    // requires that nobody else is using the folder.
    fs::remove(folder / (name + ".lock"), ignored);
    Exchange exchange{state_->remote, folder, state_->stop};
    git_fetch_options options = GIT_FETCH_OPTIONS_INIT;
    options.callbacks = exchange.callbacks();
    options.download_tags = GIT_REMOTE_DOWNLOAD_TAGS_NONE;
    options.update_fetchhead = 0;
    options.prune = GIT_FETCH_PRUNE;  // else the next push brings back what its player has deleted at the host
    // For "main" this is "+refs/heads/main:refs/heads/main". The plus lets the local branch follow
    // the host even where its history was rewritten.
    std::string wanted = "+" + name + ":" + name;
    char* text = wanted.data();
    const git_strarray refspecs = one(text);
    const RemoteHandle host = state_->host();
    exchange.check(git_remote_fetch(host.get(), &refspecs, &options, nullptr));
}

Clone::~Clone() = default;

// These ids are comparable with those of file_id(), so changed files can be found without reading
// their contents.
std::map<std::string, std::string> Clone::file_ids() const {
    return files_of(state_->repository.get(), state_->remote.branch);
}

std::optional<std::string> Clone::read(const std::string& path) const {
    return file_of(state_->repository.get(), state_->remote.branch, path);
}

git_oid Clone::State::write(const packwiz::PackFile& file) const {
    git_oid id;
    if (const auto* text = std::get_if<std::string>(&file.content))
        check(git_blob_create_from_buffer(&id, repository.get(), text->data(), text->size()));
    else check(git_blob_create_from_disk(&id, repository.get(), std::get<fs::path>(file.content).c_str()));
    return id;
}

void Clone::read(const std::string& path, const std::function<void(std::string_view)>& use) const {
    if (const Blob blob = blob_of(state_->repository.get(), state_->remote.branch, path)) use(bytes_of(blob));
}

// True when the branch's tip was sent from here. Once somebody else has pushed, the fetch brings a
// tip without an outgoing reference. Pruning leaves those references alone, as the fetch covers
// only the branch.
bool Clone::is_own() const {
    git_repository* const repository = state_->repository.get();
    const auto tip = tip_of(repository, state_->remote.branch);
    git_oid pushed;
    return tip && git_reference_name_to_id(&pushed, repository, outgoing(*tip).c_str()) == 0;
}

void Clone::commit(const std::vector<packwiz::PackFile>& files, const std::string& message,
                   const OnWritten& on_written) {
    git_repository* const repository = state_->repository.get();
    // Starts empty instead of from the last commit, so `files` has to be the whole pack: what is
    // missing from it is deleted by this commit.
    const auto index = make<Index>(git_index_new);
    for (const packwiz::PackFile& file : files) {
        base::throw_if_cancelled(state_->stop);
        git_index_entry entry = {};
        entry.mode = GIT_FILEMODE_BLOB;
        entry.path = file.path.c_str();
        entry.id = state_->write(file);
        check(git_index_add(index.get(), &entry));
        if (on_written) on_written(file.size);
    }
    git_oid tree_id;
    check(git_index_write_tree_to(&tree_id, index.get(), repository));
    const auto tree = make<Tree>(git_tree_lookup, repository, &tree_id);
    const auto author = make<Signature>(git_signature_now, "Vornick Launcher", "launcher@vornick.invalid");
    CommitHandle parent;
    if (const auto tip = tip_of(repository, state_->remote.branch))
        parent = make<CommitHandle>(git_commit_lookup, repository, &*tip);
    // For the first commit on a branch this holds a null pointer, which is not looked at because
    // the count is then 0.
    const git_commit* parents[] = {parent.get()};
    git_oid id;
    // The null in place of a reference leaves the branch where it is. Until push() succeeds, reads
    // still show the old files.
    check(git_commit_create(&id, repository, nullptr, author.get(), author.get(), "UTF-8", message.c_str(), tree.get(),
                            parent ? 1 : 0, parents));
    state_->commit = id;
}

void Clone::push() {
    git_repository* const repository = state_->repository.get();
    // Throws if commit() has not been called before.
    const std::string source = outgoing(state_->commit.value());
    // Made before sending: if the answer is lost, the next fetch shows whether the commit arrived,
    // and is_own() recognises it.
    make<Reference>(git_reference_create, repository, source.c_str(), &*state_->commit, 1, nullptr);

    Exchange exchange{state_->remote, git_repository_path(repository), state_->stop};
    git_push_options options = GIT_PUSH_OPTIONS_INIT;
    options.callbacks = exchange.callbacks();
    options.pb_parallelism = 0;  // as many threads as there are cores
    // Without a plus, so a host whose branch has moved on is not overwritten; this ends in
    // BranchMoved.
    std::string wanted = source + ":" + head_of(state_->remote.branch);
    char* text = wanted.data();
    const git_strarray refspecs = one(text);
    const RemoteHandle host = state_->host();
    const int result = git_remote_push(host.get(), &refspecs, &options);
    if (result == GIT_ENONFASTFORWARD) throw BranchMoved("the repository has changed meanwhile");
    // A connection that ends after the push went out leaves the outcome open, so it is told apart
    // from a failure.
    if (result == GIT_EEOF && exchange.has_pushed) throw Unanswered("the answer broke off");
    const std::string remarks = one_line(exchange.remarks);
    if (result < 0 && !exchange.failure && !remarks.empty())
        throw HostError(git_error_last()->message + (": " + remarks));
    exchange.check(result);
    // The exchange itself can succeed while the host turns the branch down, so a good result is
    // not enough.
    if (exchange.refusal) {
        // Git says so when two pushes meet.
        for (const char* race : {"failed to update ref", "cannot lock ref"})
            if (exchange.refusal->find(race) != std::string::npos) throw BranchMoved(*exchange.refusal);
        throw HostError(*exchange.refusal + (remarks.empty() ? "" : ": " + remarks));
    }
    // Lets reads on this Clone see the new commit without another fetch.
    state_->set_branch(*state_->commit);
}

void with_clone(const fs::path& folder, const Remote& remote, const std::stop_token& stop,
                const std::function<void(Clone&)>& work) {
    // May run twice, so `work` must bear being repeated from the start. A HostError goes straight
    // to the caller, as a new copy would not change the host's answer. After another Error the
    // Clone is already closed by the time its folder is removed, and a second failure is passed
    // on.
    const auto try_it = [&] {
        Clone clone(folder, remote, stop);
        work(clone);
    };
    try {
        return try_it();
    } catch (const HostError&) { throw; } catch (const Error&) {
    }
    std::error_code ignored;
    fs::remove_all(folder, ignored);
    try_it();
}

// Computes Git's blob id from the content alone, without a repository and without storing
// anything.
std::string file_id(const packwiz::PackFile& file) {
    prepare_library();
    git_oid id;
    if (const auto* text = std::get_if<std::string>(&file.content))
        check(git_odb_hash(&id, text->data(), text->size(), GIT_OBJECT_BLOB));
    else check(git_odb_hashfile(&id, std::get<fs::path>(file.content).c_str(), GIT_OBJECT_BLOB));
    return hex(id);
}

std::size_t count_files(const fs::path& folder, const std::string& branch) {
    return look_into(folder, [&](git_repository* repository) { return files_of(repository, branch).size(); });
}

std::optional<std::string> read_file(const fs::path& folder, const std::string& branch, const std::string& path) {
    return look_into(folder, [&](git_repository* repository) { return file_of(repository, branch, path); });
}

}  // namespace Vornick_core::git
