# Joins a client, the game's data, a server's certificate and its address into one file. Sourced after tools/steps.sh.

# names_of CERTIFICATE: all by which a server with it may be reached from elsewhere, with commas.
names_of() {
    openssl x509 -in "$1" -noout -ext subjectAltName | grep -oP '(DNS|IP Address):\K[^,]+' |
        grep -vxE 'localhost|127\.0\.0\.1|0:0:0:0:0:0:0:1|\*.*' | sed "s/$/:$(port_of "$SERVER_SETTINGS")/" | paste -sd,
}

# package_client PROGRAM HOST:PORT CERTIFICATE DATA FILE
package_client() {
    local program=$1 address=$2 certificate=$3 data=$4 file=$5 log=$LOGS/package.log draft
    draft=$(mktemp -d run/package.XXXXXX)
    {
        cp -r "$data" "$draft/data" && mkdir -p "$draft/data/certs" &&
            certificates_of "$certificate" >"$draft/data/certs/server.crt" &&
            printf '%s\n' "QM_SERVER_HOST=$address" "QM_NET_HOSTS=$(names_of "$certificate")" \
                "QMPAK_SECRET=$(setting QMPAK_SECRET client.env)" >"$draft/settings" &&
            $BUILD/tools/pack_data "$draft/data" "$draft/pack" &&
            $BUILD/tools/pack_data --client "$program" "$draft/settings" "$draft/pack" "$file"
    } >"$log" 2>&1 || {
        rm -rf "$draft"
        fail "the client could not be packed" "$log"
    }
    rm -rf "$draft"
}
