# Sourced by play.sh and test.sh: installs what a fresh Debian machine lacks, then configures a build folder.

packages=(
    g++ cmake ninja-build ccache lld pkg-config
    libsdl2-dev libepoxy-dev liblua5.1-0-dev libogg-dev libvorbis-dev libtheora-dev libfreetype-dev libpng-dev
    libgl1-mesa-dri libegl1 libgl1
    libfltk1.3-dev libfontconfig-dev
    libmeshoptimizer-dev libgtest-dev libbenchmark-dev libsquish-dev xvfb libxtst-dev
)

install_packages()
{
    command -v apt-get >/dev/null || return 0 # another Linux: its player has installed them
    local missing=()
    mapfile -t missing < <(comm -13 \
        <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' 2>/dev/null | sed -n 's/^ii  *//p' | sort -u) \
        <(printf '%s\n' "${packages[@]}" | sort -u))
    [ ${#missing[@]} -eq 0 ] && return
    echo "Installing: ${missing[*]}"
    # Debian has no sudo when its installer was given a password for root.
    local shell=(su - -c)
    command -v sudo >/dev/null && shell=(sudo sh -c)
    [ "$(id -u)" -eq 0 ] && shell=(sh -c)
    "${shell[@]}" "apt-get update -qq &&
        DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends ${missing[*]} >/dev/null"
}

# configure FOLDER [CMAKE WORDS...]
configure()
{
    local folder=$1
    shift
    # A build has its own path everywhere: a project that was moved or copied starts over, except for players' files.
    [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null)" -ef . ] ||
        rm -rf "$folder"/{CMakeCache.txt,CMakeFiles,build.ninja}
    [ -f "$folder/build.ninja" ] ||
        cmake -S . -B "$folder" -G Ninja -DCMAKE_CXX_COMPILER_LAUNCHER=ccache "$@" >/dev/null
}
