import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { FunctionHandler } from '#functions/_shared/host.ts'

export const functionsFolder = join(import.meta.dirname, '../../supabase/functions')

/** Where a function starts; a packaged app has each one as a single built file. */
export function findFunction(folder: string, name: string): string | undefined {
  // Names that begin otherwise, such as _shared, are not served.
  if (!/^[a-z0-9][a-z0-9-]*$/.test(name)) return undefined
  return ['index.ts', 'index.js'].map((file) => join(folder, name, file)).find(existsSync)
}

export async function loadFunction(file: string): Promise<FunctionHandler> {
  const module: { default: FunctionHandler } = await import(pathToFileURL(file).href)
  return module.default
}
