# What ./run, ./test and ./bench share: the packages they need, and the build. Everything said goes to standard error.

to_build=(g++ ccache cmake ninja-build pkg-config libcurl4-openssl-dev libssl-dev libsodium-dev libsecret-1-dev libarchive-dev
  zlib1g-dev libsqlite3-dev libicu-dev libfmt-dev nlohmann-json3-dev libtomlplusplus-dev libwebkit2gtk-4.1-dev libdbusmenu-glib-dev
  libbrotli-dev libgit2-dev)
to_run=(libgl1-mesa-dri xdg-utils ca-certificates fonts-noto-color-emoji)
to_test=(doctest-dev default-jdk-headless webkit2gtk-driver xvfb weston dbus-daemon openbox xdotool
  x11-utils libglib2.0-bin python3-gi gir1.2-gtk-3.0 signify-openbsd git unzip)
to_bench=(aria2 curl zip) # what downloads and archives are compared with

root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# Installs those of the named Debian packages that are missing.
install_packages() {
  local missing=() package known
  known=$(dpkg-query -W -f='${db:Status-Status} ${Package}\n' "$@" 2>/dev/null) || true # it fails when one is unknown
  for package; do grep -qx "installed $package" <<<"$known" || missing+=("$package"); done
  ((${#missing[@]})) || return 0
  local log=$root/build/packages.log sudo=()
  mkdir -p "$root/build"
  echo "Installing ${#missing[@]} Debian packages with what they need, at most a few minutes (build/packages.log)" >&2
  ((EUID == 0)) || sudo=(sudo)
  {
    "${sudo[@]}" apt-get update -qq &&
      "${sudo[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qqy --no-install-recommends "${missing[@]}"
  } >"$log" 2>&1 && return
  tail -n 5 "$log" >&2
  echo "Could not install them. As root: apt-get install --no-install-recommends ${missing[*]}" >&2
  exit 1
}

# The page's build needs Node.js 20.19 or later. Where the system has an older one, npm brings another.
find_node() {
  local own=$root/build/node/node_modules/node/bin
  [[ -x $own/node ]] && PATH=$own:$PATH
  command -v node >/dev/null && command -v npm >/dev/null || install_packages nodejs npm
  if ! node -e 'const [a, b] = process.versions.node.split("."); process.exit(a > 20 || (a == 20 && b >= 19) ? 0 : 1)'; then
    echo "Installing Node.js 22" >&2
    npm install --loglevel=error --no-package-lock --prefix "$root/build/node" node@22 >&2
    PATH=$own:$PATH
  fi
}

# Whether a build folder is ready to build. One that was moved or copied with the sources is not.
configured() {
  [[ -f $root/$1/build.ninja ]] && grep -qxF "CMAKE_CACHEFILE_DIR:INTERNAL=$root/$1" "$root/$1/CMakeCache.txt"
}

# configure FOLDER CMAKE_OPTIONS...
configure() {
  if ! configured "$1"; then
    set -- "$@" --fresh
    echo "Building everything in $1, which takes minutes; later only what has changed" >&2
  fi
  mkdir -p "$root/$1"
  local log=$root/$1/configure.log
  cmake -S "$root" -B "$root/$1" -G Ninja "${@:2}" >"$log" 2>&1 && return
  cat "$log" >&2
  exit 1
}

# build FOLDER TARGETS... Says nothing when there is nothing to do.
build() {
  (cd "$root/$1" && ninja "${@:2}" | { grep -vE '^ninja: no work to do|Re-checking globbed' || true; } | on_one_line) >&2
}

# Shows the steps of a build in one line of a terminal, and everything else as it comes.
on_one_line() {
  [[ -t 2 ]] || exec cat
  local line width=${COLUMNS:-80} step=
  while IFS= read -r line; do
    if [[ $line == \[*/*\]* ]]; then
      step=${line:0:width-1}
      printf '\r\033[K%s' "$step"
    else
      printf '%s%s\n' "${step:+$'\n'}" "$line"
      step=
    fi
  done
  [[ -z $step ]] || printf '\r\033[K'
}
