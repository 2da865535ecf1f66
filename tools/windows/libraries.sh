# The client's libraries for Windows, static, from Debian's source packages. They are built once for each user, in his
# cache folder, and serve every checkout. Sourced after tools/steps.sh.

export HOME=${HOME:-$(getent passwd "$(id -u)" | cut -d: -f6)}
WINDOWS_LIBRARIES=${XDG_CACHE_HOME:-$HOME/.cache}/quillmarrowfen/windows
WINDOWS_PACKAGES=(clang$clang g++-mingw-w64-x86-64-posix libz-mingw-w64-dev cmake ninja-build meson make perl patch xz-utils
    pkg-config libboost$boost-dev libfmt-dev)
WINDOWS_TARGET=x86_64-w64-mingw32
CHECKOUT=$PWD

# One function for each source package, in the order in which they need one another. It runs in the unpacked source.
WINDOWS_SOURCES=(openssl libsdl2 freetype libwebp libsdl2-image libsdl2-mixer libsdl2-ttf libepoxy)

# The library reads no settings from the disk: a folder that anybody may create must not decide whom a client trusts.
build_openssl() {
    ./Configure mingw64 --cross-compile-prefix=$WINDOWS_TARGET- --prefix="$WINDOWS_LIBRARIES" --libdir=lib \
        no-shared no-module no-dso no-engine no-autoload-config no-tests no-legacy
    make -j"$(nproc)" build_libs
    make install_dev
}
build_libsdl2() { build_with_cmake -DSDL_SHARED=OFF -DSDL_STATIC=ON -DSDL_TEST=OFF -DSDL_VULKAN=OFF; }
build_freetype() {
    build_with_cmake -DFT_REQUIRE_ZLIB=ON -DFT_DISABLE_PNG=ON -DFT_DISABLE_BZIP2=ON -DFT_DISABLE_BROTLI=ON \
        -DFT_DISABLE_HARFBUZZ=ON
}
build_libwebp() {
    local part without=()
    for part in ANIM_UTILS CWEBP DWEBP GIF2WEBP IMG2WEBP VWEBP WEBPINFO WEBPMUX EXTRAS; do
        without+=(-DWEBP_BUILD_$part=OFF)
    done
    build_with_cmake "${without[@]}"
}
build_libsdl2-image() {
    build_with_cmake -DSDL2IMAGE_BACKEND_STB=ON -DSDL2IMAGE_DEPS_SHARED=OFF -DSDL2IMAGE_SAMPLES=OFF \
        -DSDL2IMAGE_TIF=OFF -DSDL2IMAGE_WEBP=ON
}
build_libsdl2-mixer() {
    build_with_cmake -DSDL2MIXER_VORBIS=STB -DSDL2MIXER_DEPS_SHARED=OFF -DSDL2MIXER_SAMPLES=OFF -DSDL2MIXER_FLAC=OFF \
        -DSDL2MIXER_MOD=OFF -DSDL2MIXER_MP3=OFF -DSDL2MIXER_MIDI=OFF -DSDL2MIXER_OPUS=OFF \
        -DSDL2MIXER_WAVPACK=OFF -DSDL2MIXER_GME=OFF
}
build_libsdl2-ttf() { build_with_cmake -DSDL2TTF_HARFBUZZ=OFF -DSDL2TTF_SAMPLES=OFF; }
build_libepoxy() {
    printf '%s\n' '[binaries]' "c = '$WINDOWS_TARGET-gcc'" "ar = '$WINDOWS_TARGET-ar'" "strip = '$WINDOWS_TARGET-strip'" \
        '[host_machine]' "system = 'windows'" "cpu_family = 'x86_64'" "cpu = 'x86_64'" "endian = 'little'" >target.ini
    meson setup made --cross-file target.ini --prefix "$WINDOWS_LIBRARIES" --libdir lib --buildtype release \
        -Ddefault_library=static -Degl=no -Dglx=no -Dx11=false -Dtests=false
    ninja -C made install
}
build_with_cmake() {
    cmake -S . -B made -G Ninja -DCMAKE_TOOLCHAIN_FILE="$CHECKOUT/tools/windows/toolchain.cmake" \
        -DCMAKE_BUILD_TYPE=Release -DCMAKE_INSTALL_PREFIX="$WINDOWS_LIBRARIES" -DBUILD_SHARED_LIBS=OFF "$@"
    ninja -C made install
}
# Boost and fmt are headers, which serve as they are.
take_headers() {
    mkdir -p "$WINDOWS_LIBRARIES/include"
    ln -s /usr/include/{boost,fmt} "$WINDOWS_LIBRARIES/include"
    # Windows' headers make these two words disappear, wherever they stand.
    printf '%s\n' '#include_next <minwindef.h>' '#undef near' '#undef far' >"$WINDOWS_LIBRARIES/include/minwindef.h"
}

# Some licences ask that their text goes along with the client. Those of Boost and fmt ask it for their source alone, but zlib
# and the compiler's runtime are within, too.
take_licences() {
    local name
    mkdir -p "$WINDOWS_LIBRARIES/licences"
    for name in libz-mingw-w64-dev mingw-w64-x86-64-dev g++-mingw-w64-x86-64-posix; do
        cp "/usr/share/doc/$name/copyright" "$WINDOWS_LIBRARIES/licences/$name"
    done
    # That of the standard library's first authors stands in its headers alone.
    sed -n '/^\/\*$/,/\*\/$/p' /usr/lib/gcc/$WINDOWS_TARGET/*-posix/include/c++/bits/stl_vector.h \
        >"$WINDOWS_LIBRARIES/licences/libstdc++"
}

# The machine's apt, asked for sources, with a state of its own: no setting of the machine changes, and no administrator
# is needed.
ask_for_sources() {
    local list=$1 own=$WINDOWS_LIBRARIES/apt
    shift
    mkdir -p "$own"/{lists,archives}/partial
    apt-get -q -o Dir::State="$own" -o Dir::State::status=/var/lib/dpkg/status -o Dir::State::Lists="$own/lists" \
        -o Dir::Cache="$own" -o Dir::Etc::SourceList="$list" -o Dir::Etc::SourceParts=/dev/null \
        -o Acquire::Retries=3 -o Acquire::Languages=none -o APT::Sandbox::User="$(id -un)" "$@"
}

# Where this machine gets its Debian packages from, there are their sources. One list for each archive, since one may
# have what is missing in another; the archive of mended faults comes first.
list_source_archives() {
    local archives number=0 line
    archives=$(apt-get indextargets --format '$(ORIGIN)|deb-src $(REPO_URI) $(RELEASE) $(COMPONENT)' 'Created-By: Packages' |
        sed -n 's/^Debian|//p' | sort -u)
    rm -f "$WINDOWS_LIBRARIES"/apt/*.list
    mkdir -p "$WINDOWS_LIBRARIES/apt"
    { grep security <<<"$archives"; grep -- -updates <<<"$archives"; grep -v -e security -e -updates <<<"$archives"; } |
        while read -r line; do
            number=$((number + 1))
            say "$line" | tee -a "$WINDOWS_LIBRARIES/apt/all.list" >"$WINDOWS_LIBRARIES/apt/$number.list"
        done
    [ -s "$WINDOWS_LIBRARIES/apt/all.list" ] && ask_for_sources "$WINDOWS_LIBRARIES/apt/all.list" update
}

# fetch_source PACKAGE: its archives into the current folder, until one comes with Debian's patches.
fetch_source() {
    local list
    for list in "$WINDOWS_LIBRARIES"/apt/[0-9]*.list; do
        ask_for_sources "$list" source --download-only "$1" || true
        ! newest_patches "$(newest_source)" || return 0
    done
    [ -n "$(newest_source)" ]
}
newest_source() { find . -name '*.orig.tar.*' ! -name '*.asc' | sort -V | tail -n 1; }
newest_patches() {
    find . -name "$(basename "${1%.orig.tar.*}")-*.debian.tar.*" | sort -V | tail -n 1 | grep .
}

# unpack_source ARCHIVE: into tree/, with Debian's patches where they came.
unpack_source() {
    local base=${1%.orig.tar.*} part name
    rm -rf tree
    mkdir tree
    tar -xf "$1" -C tree --strip-components=1 || return 1
    for part in "$base".orig-*.tar.*[!c]; do # some sources come in several archives
        [ -f "$part" ] || continue
        name=${part#"$base".orig-}
        mkdir -p "tree/${name%%.tar.*}"
        tar -xf "$part" -C "tree/${name%%.tar.*}" --strip-components=1
    done
}
patch_source() {
    local patches name options
    patches=$(newest_patches "$1") || return 1
    tar -xf "$patches" -C tree || return 1
    [ -f tree/debian/patches/series ] || return 0
    sed 's/#.*//' tree/debian/patches/series | while read -r name options; do
        [ -z "$name" ] || patch --batch -s -d tree "${options:--p1}" <"tree/debian/patches/$name" || exit 1
    done
}

fetch_sources() {
    local name log=$LOGS/windows-sources.log
    say "Fetching the sources of the libraries for Windows"
    list_source_archives >"$log" 2>&1 || fail_to_fetch "the list of Debian's sources" "$log"
    for name in "$@"; do
        mkdir -p "$WINDOWS_LIBRARIES/sources/$name"
        (cd "$WINDOWS_LIBRARIES/sources/$name" && fetch_source "$name") >>"$log" 2>&1 ||
            fail_to_fetch "the source of $name" "$log"
    done
}

# One library from its source to the folder where the compiler finds it.
build_library() {
    local name=$1 log=$LOGS/windows-$1.log started=$SECONDS place=$WINDOWS_LIBRARIES/sources/$1 archive patched=
    mkdir -p "$WINDOWS_LIBRARIES"/{lib,built}
    archive=$(cd "$place" && newest_source)
    (cd "$place" && unpack_source "$archive") >"$log" 2>&1 || fail "$name could not be unpacked" "$log"
    (cd "$place" && patch_source "$archive") >>"$log" 2>&1 || {
        patched=", without Debian's patches, which could not be had"
        (cd "$place" && unpack_source "$archive") >>"$log" 2>&1
    }
    (cd "$place/tree" && set -e && "build_$name") >>"$log" 2>&1 &
    watch_progress $! "$log" || fail "$name could not be built for Windows" "$log"
    say "Built $name for Windows in $((SECONDS - started)) s$patched"
    (cd "$place/tree" && shopt -s nullglob && cat {,docs/,debian/}{LICENSE,COPYING,FTL,copyright}*) \
        >"$WINDOWS_LIBRARIES/licences/$name"
    rm -rf "$place"
    touch "$WINDOWS_LIBRARIES/built/$name"
}

# Builds what is missing, and everything anew when this file or the compiler has changed.
make_windows_libraries() {
    local name recipe missing=()
    install_packages "${WINDOWS_PACKAGES[@]}"
    mkdir -p "$WINDOWS_LIBRARIES"
    exec 8>"$WINDOWS_LIBRARIES.lock"
    flock 8
    recipe=$(cat tools/windows/{libraries.sh,toolchain.cmake} <($WINDOWS_TARGET-g++-posix --version) | sha256sum)
    if [ "$recipe" != "$(cat "$WINDOWS_LIBRARIES/recipe" 2>/dev/null)" ]; then
        rm -rf "$WINDOWS_LIBRARIES"
        take_headers
        take_licences
        say "$recipe" >"$WINDOWS_LIBRARIES/recipe"
    fi
    for name in "${WINDOWS_SOURCES[@]}"; do
        [ -f "$WINDOWS_LIBRARIES/built/$name" ] || missing+=("$name")
    done
    if [ ${#missing[@]} -gt 0 ]; then fetch_sources "${missing[@]}"; fi
    for name in "${missing[@]}"; do build_library "$name"; done
    exec 8>&-
}

# The plain program, in the folder of its build. Its icon is the picture of the game with the heading that Windows wants.
build_windows_client() {
    local picture=data/tiles/menu/QMIcon.png size bytes i
    make_windows_libraries
    mkdir -p $BUILD-windows
    size=$(stat -c %s "$picture")
    for i in 0 8 16 24; do bytes+=$(printf '\\x%02x' $((size >> i & 255))); done
    { printf "\0\0\1\0\1\0\100\100\0\0\1\0\40\0$bytes\26\0\0\0"; cat "$picture"; } >$BUILD-windows/client.ico
    build windows $BUILD-windows QuillMarrowfen
    $WINDOWS_TARGET-strip -o $BUILD-windows/client.exe $BUILD-windows/QuillMarrowfen.exe
}
