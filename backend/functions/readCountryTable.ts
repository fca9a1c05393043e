import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

const root = join(import.meta.dirname, '../..')

/** The table of countries by network address: from its package, else from the built page. */
export const readCountryTable = (): Promise<Uint8Array> =>
  readFile(
    join(
      root,
      'node_modules/@ip-location-db/geo-whois-asn-country-mmdb/geo-whois-asn-country.mmdb',
    ),
  ).catch(() => readFile(join(root, 'dist/countries.mmdb')))
