#!/bin/sh
# cached.sh COMPILER WORD...: compiles through ccache, which would read a precompiled header, some 200 MB, for each file
# that uses it. So its checksum is taken once, when it is made. What was compiled for one checkout serves every other one.
set -e
CCACHE_BASEDIR=$(cd "$(dirname "$0")/.." && pwd)
# A dependency file has a sign before a blank and its like. So ccache doesn't find this folder in there, and other checkouts
# would watch the headers in here.
case $CCACHE_BASEDIR in *[!A-Za-z0-9/._+@-]*) exec "$@" ;; esac
export CCACHE_BASEDIR CCACHE_NOHASHDIR=1
export CCACHE_DEPEND=1 CCACHE_PCH_EXTSUM=1 CCACHE_SLOPPINESS=pch_defines,time_macros
for word; do
    case $last$word in
        -MF*) dependencies=$word ;;
        -o*.gch | -o*.pch) header=$word ;;
    esac
    last=$word
done
[ -n "$header" ] || exec ccache "$@"

touch "$header.begun"
ccache "$@"
# The compiler writes other bytes each time, so the checksum is that of all files in the header. One that was changed
# meanwhile may be in there as it was before: then the time is added, and nobody else gets what is compiled with it.
files=$(sed 's/^[^ ]*: //; s/\\$//' "$dependencies")
{ cat $files && find $files -newer "$header.begun" -printf '%T@ '; } | sha256sum >"$header.sum"
