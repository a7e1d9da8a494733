# Sourced by ./run and ./test: installs the packages that are missing, and builds.

libraries=(libbullet-dev libglm-dev libsdl2-dev libepoxy-dev libegl-dev libgles-dev libopenal-dev libfreetype-dev
    librecast-dev nlohmann-json3-dev libpng-dev libtbb-dev libgtest-dev libbenchmark-dev)
packages=(g++ cmake ninja-build ccache pkg-config libegl-mesa0 libgl1-mesa-dri fonts-dejavu-core fonts-dejavu-extra "${libraries[@]}")

# in_turn FOLDER COMMAND ...: when no other ./run or ./test does the same in that folder
in_turn() {
    local folder=$1
    shift
    (
        flock -n 9 || { echo "Waiting for another ./run or ./test" && flock 9; }
        "$@"
    ) 9<"$folder"
}

# install_missing PACKAGE ...
install_missing() {
    type apt-get dpkg-query &>/dev/null || return 0     # not Debian: the build names what it misses
    local missing=() package
    for package in "$@"; do
        [[ $(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null) == installed ]] || missing+=("$package")
    done
    ((${#missing[@]})) || return 0

    local as_root=()
    ((EUID == 0)) || as_root=(sudo)
    echo "Installing ${missing[*]}"
    "${as_root[@]}" apt-get update -q
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -q --no-install-recommends "${missing[@]}"
}

# Ends here, where the build's own programs are missing. What else is, CMake tells.
check_programs() {
    local names missing=()
    for names in cmake "ninja ninja-build samu" "pkg-config pkgconf" "c++ g++ clang++ ${CXX:-}"; do
        command -v $names >/dev/null || missing+=("${names%% *}")
    done
    ((${#missing[@]})) || return 0
    echo "Missing: ${missing[*]}. The libraries that are needed, too, are listed in README.md." >&2
    exit 1
}

compile() {
    local preset=$1 folder=build/$1 cache
    shift
    if [[ $preset == arm64 ]]; then
        install_missing g++-aarch64-linux-gnu qemu-user
        tools/sysroot build/arm64-sysroot "${libraries[@]}"
    fi
    # A checkout that was moved or copied is configured anew.
    [[ ! -f $folder/CMakeCache.txt || $(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt") -ef . ]] ||
        rm -rf "$folder"/{CMakeCache.txt,CMakeFiles,build.ninja}
    # ccache would end the build where it cannot write.
    { cache=$(ccache -k cache_dir) && mkdir -p "$cache" && [[ -w $cache ]]; } 2>/dev/null || export CCACHE_DISABLE=1

    [[ -f $folder/build.ninja && ! ${STRICT:-} ]] ||
        cmake --preset "$preset" ${STRICT:+-D CMAKE_COMPILE_WARNING_AS_ERROR=ON} >/dev/null
    cmake --build --preset "$preset" ${@:+--target "$@"}
}

# build PRESET [TARGET ...]: quiet unless there is something to say. With STRICT set, a warning ends it, there also later without.
build() {
    [[ $1 != sanitize ]] || install_missing clang libclang-rt-dev
    check_programs
    mkdir -p "build/$1"
    in_turn "build/$1" compile "$@"
}

in_turn . install_missing "${packages[@]}"
