# What ./run and ./test have in common; each sources this file.

say() { printf '\n%s\n' "$*"; }
fail() { printf '\n%s\n' "$*" >&2; exit 1; }

# Installs the packages of packages.txt that are missing, without starting the services that some of them bring.
install_packages() {
    command -v dpkg-query >/dev/null || fail "This needs Debian 12: dpkg-query was not found."
    local missing
    missing=$(comm -23 <(sort packages.txt) <(dpkg-query -W -f='${db:Status-Abbrev}${Package}\n' | sed -n 's/^ii *//p' | sort -u))
    [ -n "$missing" ] || return 0

    say "Installing from Debian:" $missing
    local as_root="" keep_services_off=/usr/sbin/policy-rc.d
    [ "$(id -u)" = 0 ] || as_root=sudo
    if [ -e "$keep_services_off" ]; then
        keep_services_off=""
    else
        printf '#!/bin/sh\nexit 101\n' | $as_root tee "$keep_services_off" >/dev/null
        $as_root chmod +x "$keep_services_off"
    fi
    local log installed=yes
    log=$(mktemp)
    { $as_root apt-get update && $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends $missing; } \
        >"$log" 2>&1 || installed=no
    [ -z "$keep_services_off" ] || $as_root rm -f "$keep_services_off"
    [ "$installed" = yes ] || { tail -n 15 "$log"; fail "The packages could not be installed; apt-get's last words are above."; }
    rm -f "$log"
}

# build_client PRESET: configures when needed and builds everything.
build_client() {
    local folder=build log
    [ "$1" = sanitize ] && folder=build-sanitize
    say "Building in $folder ..."
    log=$(mktemp)
    if ! cmake --preset "$1" >"$log" 2>&1; then
        cat "$log"
        fail "The build could not be set up; cmake's words are above."
    fi
    if ! cmake --build "$folder" >"$log" 2>&1; then
        grep -E -A12 'error:|FAILED:|undefined reference' "$log" | head -n 60
        fail "The build failed; the first errors are above."
    fi
    rm -f "$log"
    say "Built."
}
