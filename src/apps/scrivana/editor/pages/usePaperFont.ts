import { useEffect, useState } from 'react'
import { fontFile, loadFonts } from '#lib/papers/fonts.ts'
import { browserFont } from './browserFont.ts'

const styles = [
  ['Normal', '400', 'normal'],
  ['Bold', '700', 'normal'],
  ['Italic', '400', 'italic'],
  ['BoldItalic', '700', 'italic'],
] as const

const loaded = new Map<string, Promise<string>>()

async function load(face: 'serif' | 'sans'): Promise<string> {
  const name = `paper-${face}`
  const names = styles.map(([style]) => `${face}${style}` as const)
  await loadFonts(names)
  await Promise.all(
    styles.map(async ([, weight, style], n) => {
      const bytes = Uint8Array.from(fontFile(names[n]!)!, (byte) => byte.charCodeAt(0))
      const font = new FontFace(name, browserFont(bytes), { weight, style })
      document.fonts.add(await font.load())
    }),
  )
  return name
}

/** The font of the files that are made of a document, so that its lines end on screen where they end there. */
export function usePaperFont(face: 'serif' | 'sans', isOn: boolean): string | undefined {
  const [font, setFont] = useState<string>()
  useEffect(() => {
    if (!isOn) return
    let isWanted = true
    const known = loaded.get(face) ?? load(face)
    loaded.set(face, known)
    known.then((name) => isWanted && setFont(name)).catch(console.error)
    return () => {
      isWanted = false
    }
  }, [face, isOn])
  return isOn ? font : undefined
}
