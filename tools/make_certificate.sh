#!/usr/bin/env bash
# make_certificate.sh FOLDER [NAME-OR-ADDRESS...]: server.crt and server.key in FOLDER, good for ten years, for this
# machine's own names and the given ones. Only its owner can read the key. A certificate that is good for them all
# stays; one that is not is replaced, and its names are kept. The first one signs all later ones and stands behind them
# in server.crt, so whoever was given any of them trusts each other one.
set -euo pipefail

folder=${1:?usage: make_certificate.sh FOLDER [NAME-OR-ADDRESS...]}
shift

source "$(dirname "${BASH_SOURCE[0]}")/names.sh"
# Of a file that found no room on the disk, an empty one may be there.
is_there() { [ -s "$folder/$1.crt" ] && [ -s "$folder/$1.key" ]; }
is_good_for() {
    local test=-checkhost
    ! is_address "$1" || test=-checkip
    is_there server && [[ $(openssl x509 -in "$folder/server.crt" -noout $test "$1") == *"does match"* ]]
}

missing=()
for name in "$@"; do
    if is_good_for "$name"; then
        continue
    elif is_address "$name"; then
        missing+=("IP:$name")
    elif is_host "$name"; then
        missing+=("DNS:$name")
    else
        echo "\"$name\" is neither a name nor an address" >&2
        exit 1
    fi
done

names=DNS:localhost,IP:127.0.0.1,IP:::1 news=
if is_there server; then
    [ ${#missing[@]} -gt 0 ] || exit 0
    names=$(openssl x509 -in "$folder/server.crt" -noout -ext subjectAltName | sed '1d; s/ Address//g; s/ //g')
    news="The server's certificate is good for more names now. Players keep the game that they have."
fi
for name in "${missing[@]}"; do names+=${names:+,}$name; done

mkdir -p "$folder"
umask 077
draft=$(mktemp -d "$folder/.new.XXXXXX")
trap 'rm -rf "$draft"' EXIT

if is_there server && ! is_there first; then
    cp "$folder/server.crt" "$folder/first.crt"
    cp "$folder/server.key" "$folder/first.key"
fi
signer=() name=localhost
if is_there first; then
    # Whose name is the signer's own would count as signed by himself.
    signer=(-CA "$folder/first.crt" -CAkey "$folder/first.key") name="localhost, later"
fi

# A curve key: the server signs with it at every login, and many come back at once after a restart.
openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 3650 -subj "/CN=$name" \
    -addext "subjectAltName=$names" "${signer[@]}" \
    -keyout "$draft/server.key" -out "$draft/server.crt" 2>"$draft/log" || { cat "$draft/log" >&2; exit 1; }
# On a full disk that may have been called a success.
[ -s "$draft/server.key" ] && [ -s "$draft/server.crt" ] || { echo "The disk has no room for a certificate" >&2; exit 1; }
[ ${#signer[@]} = 0 ] || cat "$folder/first.crt" >>"$draft/server.crt"
chmod 644 "$draft/server.crt"
mv "$draft/server.key" "$folder/server.key"
mv "$draft/server.crt" "$folder/server.crt"
[ -z "$news" ] || echo "$news"
