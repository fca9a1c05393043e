import { readFontFile } from '../../backend/functions/readFontFile.ts'

/** Documents find the letters of all languages, as on a running backend. */
globalThis.readFontFile = readFontFile
