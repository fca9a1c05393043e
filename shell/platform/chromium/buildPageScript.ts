import { join } from 'node:path'
import { build } from 'esbuild'

export async function buildPageScript(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, 'pageScript.ts')],
    bundle: true,
    write: false,
    format: 'iife',
    define: { DESKTOP_PLATFORM: JSON.stringify(process.platform) },
  })
  return outputFiles[0]?.text ?? ''
}
