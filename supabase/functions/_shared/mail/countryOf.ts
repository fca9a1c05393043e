import { Reader } from 'mmdb-lib'
import { readObject, readText } from '#lib/read.ts'
import { callerAddress } from '../rights/callerAddress.ts'

declare global {
  /** Reads the table of countries by network address. Whoever runs the functions says where it lies. */
  var readCountryTable: (() => Promise<Uint8Array>) | undefined
}

let table: Promise<Reader<object> | undefined> | undefined

const open = async () => {
  const file = await globalThis.readCountryTable?.()
  return file && new Reader<object>(file as never)
}

/** The country from which a request came, as two letters; empty where nobody knows. */
export async function countryOf(request: Request): Promise<string> {
  const address = callerAddress(request)
  if (!address) return ''
  try {
    table ??= open()
    return readText(readObject((await table)?.get(address)).country_code, '')
  } catch {
    // A figure less is better than a link that leads nowhere.
    return ''
  }
}
