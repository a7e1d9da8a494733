# Sourced by ./run and ./test: installs the packages that are missing, and builds.

libraries=(libbullet-dev libglm-dev libsdl2-dev libepoxy-dev libegl-dev libgles-dev libopenal-dev libfreetype-dev
    librecast-dev nlohmann-json3-dev libpng-dev libtbb-dev libgtest-dev libbenchmark-dev)
packages=(g++ cmake ninja-build ccache pkg-config libegl-mesa0 libgl1-mesa-dri fonts-dejavu-core fonts-dejavu-extra "${libraries[@]}")

# install_missing PACKAGE ...
install_missing() {
    command -v dpkg-query >/dev/null || return 0        # not Debian: the build names what it misses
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

# build PRESET [TARGET ...]: quiet unless there is something to say. With STRICT set, a warning ends it, there also later without.
build() {
    local preset=$1
    shift
    [[ $preset != sanitize ]] || install_missing clang libclang-rt-dev
    if [[ $preset == arm64 ]]; then
        install_missing g++-aarch64-linux-gnu qemu-user
        tools/sysroot build/arm64-sysroot "${libraries[@]}"
    fi
    [[ -f build/$preset/build.ninja && ! ${STRICT:-} ]] ||
        cmake --preset "$preset" ${STRICT:+-D CMAKE_COMPILE_WARNING_AS_ERROR=ON} >/dev/null
    cmake --build --preset "$preset" ${@:+--target "$@"}
}

install_missing "${packages[@]}"
