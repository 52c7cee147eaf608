#!/bin/bash
# Installs Debian packages, as root. Some bring servers, which the tests start by themselves: nothing starts them now, nor
# when the computer starts.
set -eu
export DEBIAN_FRONTEND=noninteractive

policy=/usr/sbin/policy-rc.d
ours="# Left by an interrupted installation, and in nobody's way to be deleted."
if [ ! -e $policy ] || grep -qxF "$ours" $policy; then
    trap 'rm -f $policy' EXIT
    printf '#!/bin/sh\n%s\nexit 101\n' "$ours" >$policy
    chmod +x $policy
fi

# What an interrupted installation left half done.
dpkg --configure -a
# A list that can't be had matters only if a package is missing then.
apt-get update || true
apt-get install -y --no-install-recommends -o DPkg::Lock::Timeout=600 "$@"

for server in nginx squid; do
    [[ " $* " != *" $server "* ]] || update-rc.d $server disable
done
