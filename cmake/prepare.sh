# What ./run and ./test have in common; each sources this file.

say() { printf '%s\n' "$@"; }
fail() { printf '\n%s\n' "$*" >&2; exit 1; }

# Passes a build's output on to a file. On a terminal, its "[12/345]" is seen moving.
progress() {
    if [ ! -t 1 ]; then cat >"$1"; return; fi
    local line
    while IFS= read -r line; do
        printf '%s\n' "$line"
        [[ $line != \[*/*\]* ]] || printf '\r  %s ' "${line%%]*}]" >&2
    done >"$1"
    printf '\r\033[K' >&2
}

# install_packages [tests]: installs what is missing of packages.txt, with or without what only the tests need.
install_packages() {
    command -v dpkg-query >/dev/null || fail "This needs Debian 12, or a system that has its packages."
    local missing log=build/packages.log as_root="" last=/^#/
    [ "${1:-}" != tests ] || last='$'
    missing=$(LC_ALL=C comm -23 <(sed -n "1,${last}{/^[^#]/p}" packages.txt | LC_ALL=C sort) \
        <(dpkg-query -W -f='${db:Status-Status} ${Package}\n' | sed -n 's/^installed //p' | LC_ALL=C sort -u))
    [ -n "$missing" ] || return 0

    say "Installing what is missing from Debian, which can take some minutes:" "$(echo $missing)"
    if [ "$(id -u)" != 0 ]; then
        as_root=sudo
        command -v sudo >/dev/null || fail "That takes the rights of root, and there is no sudo here. As root, run:
    apt-get install --no-install-recommends" $missing
        sudo true || fail "Without the rights of root the packages can't be installed."
    fi
    mkdir -p build
    if ! $as_root cmake/install-packages.sh $missing >"$log" 2>&1 </dev/null; then
        grep -E '^(E|W|Err|dpkg):?' "$log" | tail -n 15 || tail -n 15 "$log"
        fail "The packages could not be installed; the reasons are above, everything else is in $log."
    fi
}

# build_client PRESET: configures when needed and builds everything.
build_client() {
    local folder=build log
    [ "$1" != sanitize ] || folder=build-sanitize
    log=$folder/build.log
    mkdir -p $folder
    if [ -e $folder/build.ninja ]; then say "Building what has changed ..."; else say "Building everything, which takes some minutes the first time ..."; fi
    if ! cmake --preset "$1" >$log 2>&1; then
        grep -v '^-- ' $log || true
        fail "The build could not be set up; the reasons are above, everything else is in $log."
    fi
    if ! cmake --build $folder 2>&1 | progress $log; then
        { grep -E -A12 'error:|undefined reference' $log || tail -n 30 $log; } | head -n 60 || true
        fail "The build failed; the first errors are above, everything else is in $log."
    fi
}
