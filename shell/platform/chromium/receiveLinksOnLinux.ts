import { spawn } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Identity } from '../platform.ts'

/** Registers a command as the desktop's program for the product's links, and tells it the name and icon of its windows. */
export function receiveLinksOnLinux(identity: Identity, command: readonly string[]): void {
  const { productName, appId, protocol, icon } = identity
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'applications')
  const entry = `${appId}.desktop`
  try {
    mkdirSync(folder, { recursive: true })
    writeFileSync(
      join(folder, entry),
      `[Desktop Entry]
Type=Application
Name=${productName}
Icon=${icon}
StartupWMClass=${productName}
Exec=${command.map(quote).join(' ')} %u
MimeType=x-scheme-handler/${protocol};
NoDisplay=true
`,
    )
  } catch (error) {
    console.warn(`Links of ${productName} can't be received`, error)
    return
  }
  spawn('xdg-mime', ['default', entry, `x-scheme-handler/${protocol}`], { stdio: 'ignore' })
    // Without the desktop's tools there is no one to hand links over.
    .on('error', () => {})
    .unref()
}

/**
 * Quoted for the command line, then escaped once more as every text of a desktop entry. Only where it must be: some
 * desktops take the quotes for a part of the program's name.
 */
function quote(argument: string): string {
  const text = argument.replaceAll('%', '%%')
  if (/^[\w%+,./:=@-]+$/.test(text)) return text
  return `"${text.replace(/[\\"`$]/g, '\\$&').replaceAll('\\', '\\\\')}"`
}
