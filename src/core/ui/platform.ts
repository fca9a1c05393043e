import { useMemo } from 'react'

export type Platform = 'mac' | 'windows' | 'linux' | 'unknown'

const words: Record<string, string> = { '⌘': 'Ctrl', '⇧': 'Shift', '⌥': 'Alt', '⌃': 'Ctrl' }

const runtime = () => ({
  platform: (globalThis.navigator?.platform ?? '').toLowerCase(),
  agent: (globalThis.navigator?.userAgent ?? '').toLowerCase(),
})

export function isMacPlatform(): boolean {
  const { platform, agent } = runtime()
  return platform.includes('mac') || agent.includes('mac')
}

function detectPlatform(): Platform {
  const { platform, agent } = runtime()
  if (isMacPlatform()) return 'mac'
  if (platform.includes('win') || agent.includes('windows')) return 'windows'
  if (platform.includes('linux') || agent.includes('linux')) return 'linux'
  return 'unknown'
}

/** The platform and the names of its modifier keys. */
export function usePlatform() {
  return useMemo(() => {
    const platform = detectPlatform()
    const isMac = platform === 'mac'
    const name = (glyph: string) => (isMac ? glyph : (words[glyph] ?? glyph))
    return {
      platform,
      isMac,
      isWindows: platform === 'windows',
      mod: name('⌘'),
      alt: name('⌥'),
      shift: name('⇧'),
      ctrl: name('⌃'),
      /** Names the modifiers in a shortcut that is split into its keys. */
      convert: (keys: string[]) => (isMac ? keys : keys.map(name)),
    }
  }, [])
}

/** ⌘⇧G as Ctrl+Shift+G. */
export const spellShortcut = (keys: string) =>
  keys
    .replace(/[⌘⇧⌥⌃]/g, (glyph) => `${words[glyph]}+`)
    .replaceAll('++', '+')
    .replace(/\+$/, '')

const isApple = /mac|iphone|ipad|ipod/i.test(globalThis.navigator?.userAgent ?? '')

/** A shortcut, written with the macOS glyphs, as this machine's users know it. */
export const formatShortcutForPlatform = (keys: string) => (isApple ? keys : spellShortcut(keys))
