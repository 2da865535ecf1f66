#!/bin/sh
# cached.sh COMPILER WORD...: compiles through ccache, which would read a precompiled header, some 200 MB, for each file
# that uses it. So its checksum is taken once, when it is made.
set -e
export CCACHE_DEPEND=1 CCACHE_PCH_EXTSUM=1 CCACHE_SLOPPINESS=pch_defines,time_macros
ccache "$@"
for word; do
    case $last$word in -o*.gch | -o*.pch) sha256sum <"$word" >"$word.sum" ;; esac
    last=$word
done
