# What ./play, ./serve and ./check have in common: steps that say in one line what goes on, and do nothing when there is
# nothing to do. Sourced, never run.

set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."
source tools/names.sh

# So that A-Z is what it says: in Turkish it has no I.
[ -z "${LC_ALL:-}" ] || export LANG=$LC_ALL
unset LC_ALL
export LC_COLLATE=C

BUILD=build
LOGS=run/logs

say() { printf '%s\n' "$*"; }

# fail MESSAGE [LOG [CODE]]: ends the script with the reason and the last lines of the log that has the details.
fail() {
    printf '\nThis did not work: %s\n' "$1" >&2
    # The log itself may have found no room to tell, and what did not fit may be gone again.
    if [ "$(df --output=avail . | tail -n 1)" -lt 1000 ] || grep -qs 'No space left' "${2:-}"; then
        printf 'The disk of %s is full.\n' "$PWD" >&2
    fi
    if [ -n "${2:-}" ] && [ -s "$2" ]; then
        printf 'The last lines of %s:\n' "$2" >&2
        tail -n 30 "$2" | sed 's/^/    /' >&2
    fi
    exit "${3:-1}"
}
# Something outside this machine could not be had, which is no fault of the checkout.
NOT_TO_BE_HAD=69
fail_to_fetch() { fail "$1 could not be fetched" "$2" $NOT_TO_BE_HAD; }

# need_own FOLDER: whatever a start with sudo has made in it would be in the way of each later one.
need_own() {
    [ -z "$(find "$1" -name .git -prune -o ! -type l ! -writable -print -quit 2>/dev/null)" ] ||
        fail "some files in $1 can't be written by you, maybe since a start with sudo. This gives them back:
    sudo chown -R $(id -un) '$1' && chmod -R u+rwX '$1'"
}
need_own "$PWD"
mkdir -p "$LOGS"

# What has to be installed, for which purpose. Debian 12 has newer versions of Boost and clang beside its own, which are too
# old, and it alone has the program that lays out the code.
boost='' clang='' layout=''
if grep -qs bookworm /etc/os-release; then boost=1.81 clang=-16 layout=clang-format-14; fi
BUILD_PACKAGES=(g++ cmake ninja-build openssl pkg-config
    libboost$boost-dev libfmt-dev libssl-dev zlib1g-dev libgtest-dev libgmock-dev libvorbis-dev)
CLIENT_PACKAGES=(libsdl2-dev libsdl2-image-dev libsdl2-mixer-dev libsdl2-ttf-dev libepoxy-dev
    fonts-noto-color-emoji)
TEST_PACKAGES=(ccache $layout xvfb xauth libgl1-mesa-dri)
SANITIZER_PACKAGES=(clang$clang libclang-rt$clang-dev)

# take_turn NAME: of two scripts that would write into the same files, the later one waits. The turn lasts until $turn is
# closed.
take_turn() {
    local file=$LOGS/$1.lock other
    exec {turn}<>"$file"
    if ! flock -n "$turn"; then
        read -r other <"$file" || other="Another of these scripts"
        [ -n "${has_waited:-}" ] || say "$other is at work here; this one goes on after it"
        has_waited=1
        flock "$turn"
    fi
    say "$0" >"$file"
}

# install_packages NAME...: brings what is missing, and asks for the administrator's password only then.
install_packages() {
    local missing=() name log=$LOGS/packages.log
    for name in "$@"; do
        dpkg-query -W -f='${Status}' "$name" 2>/dev/null | grep -q 'ok installed' || missing+=("$name")
    done
    [ ${#missing[@]} -gt 0 ] || return 0
    command -v apt-get >/dev/null || fail "these Debian packages are missing, and apt-get is not here: ${missing[*]}"
    say "Installing ${#missing[@]} packages: ${missing[*]}"
    local as_root=()
    if [ "$(id -u)" != 0 ]; then
        as_root=(sudo)
        sudo apt-get --version >"$log" 2>&1 || fail "only an administrator can install packages. As root, type:
    apt-get update && apt-get install --no-install-recommends ${missing[*]}"
    fi
    "${as_root[@]}" apt-get update >"$log" 2>&1 || fail_to_fetch "the list of packages" "$log"
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends "${missing[@]}" \
        >>"$log" 2>&1 && return 0
    ! grep -qE '(Unable|Failed) to fetch' "$log" || fail_to_fetch "some packages" "$log"
    fail "the packages could not be installed" "$log"
}

# How many compilers, or other large tasks, run at once: as many as keep the cores busy, and as there is memory for in this
# machine or container. Each takes up to 800 MB.
MEMORY_FACTS=(/proc/meminfo /sys/fs/cgroup/memory.max /sys/fs/cgroup/memory/memory.limit_in_bytes)
tasks_at_once() {
    { cat "${MEMORY_FACTS[@]}" 2>/dev/null || true; } | awk -v most=$(($(nproc) + 2)) '
        /^MemAvailable:/ { free = $2 * 1024 }
        /^[0-9]+$/ && $1 < free { free = $1 }
        END { fit = int(free / 800e6); print fit < 1 ? 1 : fit < most ? fit : most }'
}

# build PRESET FOLDER TARGET...: builds what is out of date, with one line that counts up.
build() {
    local preset=$1 folder=$2 log=$LOGS/build-$1.log turn started
    shift 2
    take_turn "build-$preset"
    started=$SECONDS
    # A build knows its folder by its whole path: elsewhere it would fail, or build what lies in the old one.
    local place
    place=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null) || true
    [ -z "$place" ] || [ "$place" -ef . ] || rm -rf "$folder"
    [ -f "$folder/build.ninja" ] || cmake --preset "$preset" >"$log" 2>&1 || fail "the build could not be prepared" "$log"
    : >"$log"
    ninja -C "$folder" -j "$(tasks_at_once)" "$@" >>"$log" 2>&1 &
    # Ninja always looks for new files first, so only its log tells whether there is work.
    local ninja=$! work='\] (Building|Linking) '
    while kill -0 $ninja 2>/dev/null && ! grep -qE "$work" "$log"; do sleep 0.05; done
    ! grep -qE "$work" "$log" || say "Building the $preset version"
    watch_progress $ninja "$log" || fail "the build stopped" "$log"
    ! grep -qE "$work" "$log" || say "Built in $((SECONDS - started)) s"
    exec {turn}>&-
}

# Shows the last line of a log in place while the process that writes it lives, and passes on how that ended.
watch_progress() {
    while kill -0 "$1" 2>/dev/null; do
        [ ! -t 1 ] || printf '\r    %-100.100s' "$(tail -n 1 "$2" 2>/dev/null | tr -d '\r')"
        sleep 0.3
    done
    [ ! -t 1 ] || printf '\r%104s\r' ''
    wait "$1"
}

# The folder data/ with all pictures, sounds, places and people, and the pack that the client reads. Both take no time
# when nothing has changed.
make_data() {
    local log=$LOGS/data.log turn started
    build release $BUILD gen_data pack_data
    take_turn data
    started=$SECONDS
    [ -f assets.pak ] || say "Painting the world and writing its music"
    QM_AT_ONCE=$(tasks_at_once) $BUILD/tools/gen_data data >"$log" 2>&1 &
    watch_progress $! "$log" || fail "the game's data could not be made" "$log"
    if [ ! -f assets.pak ] || [ -n "$(find data -newer assets.pak -print -quit)" ]; then
        $BUILD/tools/pack_data data assets.pak >>"$log" 2>&1 || fail "the game's data could not be packed" "$log"
        say "Made the game's data in $((SECONDS - started)) s"
    fi
    exec {turn}>&-
}

# make_certificate NAME-OR-ADDRESS...: one that is good for this machine and for these.
make_certificate() {
    local log=$LOGS/certificate.log
    tools/make_certificate.sh certs "$@" 2>"$log" || fail "the certificate could not be made" "$log"
    [ ! -s "$log" ] || say "$(cat "$log")"
}

# own_certificate: the file of the host's own one; nothing when he has none.
own_certificate() {
    local file
    file=$(setting QM_TLS_CERT "$SERVER_SETTINGS")
    [ -z "$file" ] || openssl x509 -in "$file" -noout 2>/dev/null ||
        fail "QM_TLS_CERT names $file, and no certificate can be read there. Without this setting, ./serve makes one."
    say "$file"
}

# certificates_of FILE: what others may get of it. A host's own file may also hold his key.
certificates_of() {
    openssl crl2pkcs7 -nocrl -certfile "$1" | openssl pkcs7 -print_certs | grep . ||
        { say "there is no certificate in $1" >&2; return 1; }
}

# setting NAME FILE: its value as the programs find it: in the environment, else in the file.
setting() {
    if [ -n "${!1:-}" ]; then
        say "${!1}"
    elif [ -f "$2" ]; then
        sed -nE "s/^\s*(export\s+)?$1\s*=\s*[\"']?([^\"'#]*[^\"'#[:space:]]).*/\2/p" "$2" | sed -n 1p
    fi
}
SERVER_SETTINGS=${QM_ENV_FILE:-server.env}

# Whether something listens on this machine: answers PORT
answers() { (exec 3<>"/dev/tcp/127.0.0.1/$1") 2>/dev/null; }
fail_for_taken() {
    fail "another program has port $1: maybe ./play, which brings a server of its own, or another
    ./serve. End it, or set another QM_LISTEN_PORT in server.env."
}

is_port() { [[ $1 =~ ^[1-9][0-9]{0,4}$ ]] && [ "$1" -le 65535 ]; }

# port_of FILE: on which a server with these settings listens.
port_of() {
    local port
    port=$(setting QM_LISTEN_PORT "$1")
    port=${port:-5000}
    is_port "$port" || fail "QM_LISTEN_PORT is \"$port\", which is no port"
    say "$port"
}

# keep_log NEWS: reads a server's log, gives each line its time, shows it, and keeps two weeks of it in run/logs, a file a
# day. A day has at most 1 GB, for the disk must hold the characters too. Behind the line with which the server opens it
# shows the news, which would scroll away before it.
keep_log() {
    trap '' INT TERM HUP PIPE # the last words come after these
    set +e               # a full disk or a closed terminal costs no more than what couldn't be written there
    local line now day= file room gap=
    while IFS= read -r line; do
        printf -v now '%(%F %T)T' -1
        if [ "${now% *}" != "$day" ]; then
            day=${now% *}
            file=$LOGS/server-$day.log
            room=$((1000000000 - $(stat -c %s "$file" || say 0)))
            find "$LOGS" -name 'server-*.log' -mtime +14 -delete
        fi
        room=$((room - ${#line} - 21))
        if [ $room -ge 0 ]; then
            # Of a line that found no room, the beginning may be there.
            if printf '%s%s %s\n' "$gap" "$now" "$line" >>"$file"; then gap=; else gap=$'\n'; fi
        fi
        printf '%s %s\n' "$now" "$line"
        [[ $line != "Server listening on "* ]] || printf '%s\n' "$1"
    done 2>/dev/null
}

# Accounts and characters live in run/server, unless the settings say otherwise.
choose_player_folder() {
    local folder
    folder=$(setting QM_DATA_DIR "$SERVER_SETTINGS")
    [[ $folder/ != "~/"* ]] || folder=${HOME-"~"}${folder:1} # as the server reads it
    [ -n "$folder" ] || export QM_DATA_DIR=run/server
    [ -z "$folder" ] || [ -d "$folder" ] ||
        say "$folder is new, and has no players yet. If there should be some, its disk is missing."
    [ -z "${QM_DATA_DIR:-}" ] || mkdir -p "$QM_DATA_DIR"
    [ -z "$folder" ] || need_own "$folder"
}
