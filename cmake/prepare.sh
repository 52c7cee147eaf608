# What ./run, ./test and bench/run have in common. Each sources this file.

say() { printf '%s\n' "$@"; }
fail() { printf '\n%s\n' "$*" >&2; exit 1; }

# After Ctrl+C, no message needs to say why the build ends.
trap 'end_progress; exit 130' INT

# Prints the comment that a script begins with.
show_help() { sed -n '2,/^[^#]/s/^# \{0,1\}//p' "$0"; }

# time_left DONE ALL SECONDS: prints how long the rest will take, once that can be judged.
time_left() {
    [ "$3" -ge 5 ] && [ "$1" -gt 0 ] && [ $(($1 * 50)) -ge "$2" ] || return 0
    local left=$(($3 * ($2 - $1) / $1))
    if [ $left -ge 90 ]; then
        echo ", about $(((left + 30) / 60)) minutes left"
    else
        echo ", about $((left / 10 * 10 + 10)) seconds left"
    fi
}

# tell_progress TEXT: prints it over the last one. Without a terminal it prints a line every half minute, and later fewer.
tell_progress() {
    if [ -t 1 ]; then
        printf '\r\033[K  %s' "${1:0:${COLUMNS:-80}-3}"
    elif [ $((SECONDS - ${last_told:=$SECONDS})) -ge $((SECONDS < 120 ? 30 : SECONDS / 4)) ]; then
        last_told=$SECONDS
        say "  $1"
    fi
}
end_progress() { [ ! -t 1 ] || printf '\r\033[K'; }

# Installs what is missing of packages.txt. With "tests", this includes the packages that only tests need.
install_packages() {
    command -v dpkg-query >/dev/null || fail "This needs Debian 12, or a system that has its packages."
    local last=/^#/ missing log=build/packages.log as_root=""
    [ "${1:-}" != tests ] || last='$'
    missing=$(LC_ALL=C comm -23 <(sed -n "1,${last}{/^[^#]/p}" packages.txt | LC_ALL=C sort) \
        <(dpkg-query -W -f='${db:Status-Status} ${Package}\n' | sed -n 's/^installed //p' | LC_ALL=C sort -u))
    [ -n "$missing" ] || return 0

    if [ "$(id -u)" != 0 ]; then
        as_root=sudo
        if ! command -v sudo >/dev/null || ! { [ -t 0 ] || sudo -n true 2>/dev/null; }; then
            fail "Some Debian packages are missing, and installing them takes the rights of root. Let somebody who has them run:

    $PWD/cmake/install-packages.sh" $missing
        fi
    fi
    say "Installing what is missing from Debian, which can take some minutes:" "$(echo $missing | fold -s -w 100)"
    [ -z "$as_root" ] || sudo true || fail "Without the rights of root the packages can't be installed."
    mkdir -p build
    if ! $as_root cmake/install-packages.sh $missing >"$log" 2>&1 </dev/null; then
        grep -E '^(E|W|Err|dpkg):?' "$log" | tail -n 15 || tail -n 15 "$log"
        fail "The packages could not be installed; the reasons are above, everything else is in $log."
    fi
}

# Prints each error once, with the source that the compiler shows. An error in a header is reported for every file that
# includes it.
show_errors() {
    awk '
        /(^|: )(fatal )?error: |^CMake Error|undefined (reference|symbol)/ {
            isNew = !seen[$0]++ && ++count <= 5
            room = /^CMake/ ? 8 : 4
            if (isNew) print (count > 1 ? "\n" : "") $0
            next
        }
        isNew && room > 0 && (/^ *[0-9]* \| / || /^  / || /^>>>/) { print; room--; next }
        { isNew = 0 }
        END { exit count == 0 }
    ' "$1" || tail -n 20 "$1"
}

# build FOLDER PRESET [TARGET...]: builds the targets, or everything. Sets the build up first, if that has not been done.
build() {
    local folder=$1 preset=$2 log=$1/build.log line begin=$SECONDS
    shift 2
    mkdir -p "$folder"
    # Even when all is built, installing the client takes room.
    local free needed=200
    [ -e "$folder/build.ninja" ] || needed=1500
    free=$(df -Pm "$folder" | awk 'NR == 2 {print $4}')
    [ "$free" -ge $needed ] || fail "This takes up to $needed MB, and only $free MB are free here. Make room first."
    if [ ! -e "$folder/build.ninja" ] || [ -n "${CI:-}" ]; then
        tell_progress "Looking at the system ..."
        if ! cmake --preset "$preset" >"$log" 2>&1; then
            end_progress
            show_errors "$log"
            fail "The build could not be set up; everything that was said is in $log."
        fi
    fi
    if ! ninja -C "$folder" "$@" 2>&1 | while IFS= read -r line; do
        printf '%s\n' "$line" >&3
        [[ $line =~ ^\[([0-9]+)/([0-9]+)\] ]] || continue
        tell_progress "Building: step ${BASH_REMATCH[1]} of ${BASH_REMATCH[2]}$(
            time_left "${BASH_REMATCH[1]}" "${BASH_REMATCH[2]}" $((SECONDS - begin)))"
    done 3>"$log"; then
        end_progress
        show_errors "$log"
        fail "The build failed; everything that was said is in $log."
    fi
    end_progress
}
