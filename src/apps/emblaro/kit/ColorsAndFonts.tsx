/*
 * Shows the colours of the suite's apps as swatches to copy, and font pairings whose CSS can be
 * copied. gatherColors turns the app list into counted, sorted colours; ColorsAndFonts holds all
 * the state and hands BrandPalettePanel the part to show. Both kinds of copying run through
 * useCopied, which remembers the last copied name for a while so that the matching button can show
 * a tick.
 */
import { Check, ChevronDown, ChevronUp, Copy, Palette } from 'lucide-react'
import { motion } from 'motion/react'
import { useMemo, useState } from 'react'
import { useAppIconOverrides } from '#core/apps/AppIconOverridesProvider.tsx'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { fontFamily, useFonts } from '#core/fonts/fonts.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Section } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { hslOfDigits } from '#lib/colorUtils.ts'
import { type FontPairing, fontPairingCss, fontPairings } from './fontPairings.ts'

export interface PaletteColor {
  /**
   * Lower-case, with "#" and six digits. It occurs once in the list, so it also serves as the
   * React key.
   */
  hex: string
  /** How many apps use it. */
  count: number
  /**
   * Titles in the order in which the apps were given.
   */
  apps: string[]
}

/** The colours of the apps, those of many first, and then by their hue. */
export function gatherColors(apps: readonly { title: string; color: string }[]): PaletteColor[] {
  // Anything but "#" and six hex digits is left out, such as "#f00" or a named colour, because the
  // hue below is read from the digits. Lower case makes "#FF0000" and "#ff0000" one group with a
  // count of 2.
  const byColor = Map.groupBy(
    apps.filter(({ color }) => /^#[\da-f]{6}$/i.test(color)),
    ({ color }) => color.toLowerCase(),
  )
  // The "#" is cut off, as hslOfDigits is given the bare digits.
  const hueOf = (hex: string) => hslOfDigits(hex.slice(1)).h
  return Array.from(byColor, ([hex, users]) => ({
    hex,
    count: users.length,
    apps: users.map(({ title }) => title),
  })).sort((a, b) => b.count - a.count || hueOf(a.hex) - hueOf(b.hex))
}

/**
 * Both the number of swatches shown at first and the limit above which the button to show all
 * appears.
 */
const few = 8

/** What has just been copied, for two seconds. */
function useCopied(): [string | undefined, (text: string, name?: string) => Promise<void>] {
  // Holds the name, not the text, so a long style sheet can be marked by a short key. For colours
  // the two are the same.
  const [copied, setCopied] = useState<string>()
  const copy = async (text: string, name = text) => {
    // If the browser refuses the clipboard, this throws: nothing is marked, and the callers'
    // success toasts, which come after their await, don't appear.
    await navigator.clipboard.writeText(text)
    setCopied(name)
    // Clears only its own name. With A copied at 0 s and B at 1 s, A's timer finds B at 2 s and
    // leaves it alone.
    setTimeout(() => setCopied((held) => (held === name ? undefined : held)), 2000)
  }
  return [copied, copy]
}

export default function ColorsAndFonts() {
  const { getBrandColor } = useAppIconOverrides()
  const [showAll, setShowAll] = useState(false)
  // Two separate memories, so that copying a font pairing doesn't take the tick from a colour.
  const [copiedColor, copyColor] = useCopied()
  const [copiedFont, copyFont] = useCopied()
  // An override of the brand colour wins over the app's own. The list is gathered anew when
  // getBrandColor changes, not on each copy or toggle.
  const colors = useMemo(
    () =>
      gatherColors(
        suiteApps().map(({ id, title, color }) => ({ title, color: getBrandColor(id) ?? color })),
      ),
    [getBrandColor],
  )
  // Each card sets its two lines in the fonts of its pair, so both fonts of every pairing are
  // asked for here.
  useFonts(fontPairings.flatMap(({ display, body }) => [display, body]))
  const copyFontPairingCss = async (pairing: FontPairing) => {
    // The mood is the name to remember, since the card's button compares copiedFont with it.
    await copyFont(fontPairingCss(pairing), pairing.mood)
    toast.success('CSS copied to clipboard')
  }
  return (
    <div className="flex flex-col gap-8">
      <BrandPalettePanel
        colors={showAll ? colors : colors.slice(0, few)}
        totalColors={colors.length}
        showAll={showAll}
        onToggleShowAll={() => setShowAll(!showAll)}
        copiedColor={copiedColor}
        onCopyColor={async (hex) => {
          await copyColor(hex)
          toast.success(`${hex} copied`)
        }}
      />
      <Section title="Font pairings" description="For a website: copy the style sheet of a pair.">
        <div className="grid grid-cols-[repeat(auto-fill,minmax(15rem,1fr))] gap-3">
          {fontPairings.map((pairing) => (
            <Card key={pairing.mood} className="flex flex-col gap-2">
              <span className="text-muted-foreground text-xs">{pairing.mood}</span>
              <span
                style={{ fontFamily: fontFamily(pairing.display) }}
                className="font-semibold text-xl"
              >
                {pairing.display}
              </span>
              <span style={{ fontFamily: fontFamily(pairing.body) }}>
                {pairing.body} for the text below it
              </span>
              <Button variant="outline" size="sm" onClick={() => copyFontPairingCss(pairing)}>
                {copiedFont === pairing.mood ? <Check aria-hidden /> : <Copy aria-hidden />} Copy
                CSS
              </Button>
            </Card>
          ))}
        </div>
      </Section>
    </div>
  )
}

/**
 * The colours may be the shortened list, while totalColors counts the whole one; the badge and the
 * button need the latter.
 */
interface BrandPalettePanelProps {
  colors: readonly PaletteColor[]
  totalColors: number
  showAll: boolean
  onToggleShowAll: () => void
  copiedColor: string | undefined
  /**
   * Returning unknown lets an async function be passed; the panel doesn't wait for its result.
   */
  onCopyColor: (hex: string) => unknown
}

/**
 * Keeps no state of its own, so the parent decides which swatches are there and which one is
 * ticked. The swatches appear one after another, 0.03 s apart: the eighth starts after 0.21 s.
 */
export function BrandPalettePanel({
  colors,
  totalColors,
  showAll,
  onToggleShowAll,
  copiedColor,
  onCopyColor,
}: BrandPalettePanelProps) {
  return (
    <section>
      <header className="mb-3 flex items-center gap-2">
        <Palette aria-hidden className="size-4 text-muted-foreground" />
        <h2 className="font-semibold text-base">Brand Color Palette</h2>
        <Badge>{totalColors} colors</Badge>
        {totalColors > few && (
          <Button variant="ghost" size="sm" className="ml-auto" onClick={onToggleShowAll}>
            {showAll ? 'Show less' : `Show all ${totalColors}`}
            {showAll ? <ChevronUp aria-hidden /> : <ChevronDown aria-hidden />}
          </Button>
        )}
      </header>
      <div className="grid grid-cols-2 gap-3 @lg/view:grid-cols-3 @xl/view:grid-cols-4">
        {colors.map(({ hex, count, apps }, at) => (
          <motion.button
            key={hex}
            type="button"
            initial={{ opacity: 0, scale: 0.95 }}
            animate={{ opacity: 1, scale: 1 }}
            transition={{ delay: at * 0.03 }}
            onClick={() => void onCopyColor(hex)}
            className="group overflow-hidden rounded-lg border bg-card text-left"
          >
            <span style={{ background: hex }} className="grid h-16">
              <span
                className={cn(
                  'grid place-items-center bg-black/30 text-white opacity-0 transition-opacity group-hover:opacity-100',
                  hex === copiedColor && 'opacity-100',
                )}
              >
                {hex === copiedColor ? <Check aria-label="Copied" /> : <Copy aria-hidden />}
              </span>
            </span>
            <span className="block p-2.5">
              <span className="flex items-center justify-between">
                <code className="text-xs">{hex}</code>
                <Badge>{count}×</Badge>
              </span>
              <span className="mt-1 block truncate text-muted-foreground text-xs">
                {apps.join(', ')}
              </span>
            </span>
          </motion.button>
        ))}
      </div>
    </section>
  )
}
