import { Bookmark } from 'lucide-react'
import { useCallback, useDeferredValue, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { SubTabBar } from '#core/frame/SubTabBar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { chartColor } from '#core/ui/chartColor.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { plural } from '#lib/text.ts'
import { UnpricedClasses } from '../../classes/UnpricedClasses.tsx'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { Capital } from '../../parts/useCapTable.ts'
import { useFigures } from '../../parts/useFigures.ts'
import { BreakpointList } from './BreakpointList.tsx'
import { ClassPayouts } from './ClassPayouts.tsx'
import { ClassTermsDialog } from './ClassTermsDialog.tsx'
import { Deductions } from './Deductions.tsx'
import { ExportMenu } from './ExportMenu.tsx'
import { HolderPayouts } from './HolderPayouts.tsx'
import { moneyWords } from './moneyWords.ts'
import { PresetsDialog } from './PresetsDialog.tsx'
import { SalePrice } from './SalePrice.tsx'
import type { useUserClassOverrides } from './useUserClassOverrides.ts'
import { useWaterfall } from './useWaterfall.ts'
import { useWaterfallPrefsAutosave } from './useWaterfallPrefsAutosave.ts'
import type { WaterfallPreset } from './useWaterfallPresets.ts'
import { validateWaterfallInputs } from './validateWaterfallInputs.ts'
import { WaterfallChangeHistory } from './WaterfallChangeHistory.tsx'
import { isComplete, normalizeWaterfallPrefs, type WaterfallPrefs } from './waterfallPrefs.ts'

interface WaterfallAnalysisProps {
  capital: Capital
  saved: WaterfallPrefs
  overrides: ReturnType<typeof useUserClassOverrides>
}

const parts = [
  { slug: 'classes', label: 'Classes' },
  { slug: 'holders', label: 'Holders' },
  { slug: 'breakpoints', label: 'Breakpoints' },
  { slug: 'deductions', label: 'Deductions' },
  { slug: 'history', label: 'Changes' },
]

/** The chart's colours, its second blue last: the lines of neighbouring classes cross. */
const lineColor = (position: number) => chartColor([0, 1, 2, 4, 5, 6, 7, 3][position % 8]!)

export function WaterfallAnalysis({ capital, saved, overrides }: WaterfallAnalysisProps) {
  const { settings, format } = useEquity()
  const { shortenMoney } = useFigures()
  const [edits, setEdits] = useState<Partial<WaterfallPrefs>>({})
  const [part, setPart] = useState('classes')
  const [search, setSearch] = useState('')
  const [triedClass, setTriedClass] = useState<string>()
  const [showsPresets, setShowsPresets] = useState(false)
  const picture = useRef<HTMLDivElement>(null)

  const prefs = useMemo(() => ({ ...saved, ...edits }), [saved, edits])
  const edit = useCallback(
    (change: Partial<WaterfallPrefs>) => setEdits((before) => ({ ...before, ...change })),
    [],
  )
  const openPrice = useCallback((exitValue: number) => edit({ exitValue }), [edit])

  const checks = validateWaterfallInputs(
    {
      bankerFeePct: prefs.bankerFee,
      escrowHoldbackPct: prefs.escrowHoldback,
      carveOutPct: prefs.carveOutPct,
      escrowAmount: prefs.escrowAmount,
    },
    prefs.exitValue,
  )
  const isSound = isComplete(prefs) && Object.keys(checks.errors).length === 0
  useWaterfallPrefsAutosave(prefs, isSound)

  const waterfall = useWaterfall(capital, overrides.classes, prefs)
  const { classes, holders, payAt, compared } = waterfall
  // The price follows the pointer at once; a list of thousands may come a frame later.
  const listed = useDeferredValue(waterfall.result)
  const series = useMemo(() => {
    const held = new Set(holders.map(({ shareClassId }) => shareClassId))
    const empty = new Set(classes.map(({ id }) => id).filter((id) => !held.has(id)))
    // Also what belongs to no class is paid.
    return payAt(0)
      .classPayout.filter(({ classId }) => !empty.has(classId))
      .map(({ classId, className }, position) => ({
        id: classId,
        name: className,
        color: lineColor(position),
      }))
  }, [classes, holders, payAt])
  const colorOf = useCallback(
    (classId: string) => series.find(({ id }) => id === classId)?.color ?? 'var(--border)',
    [series],
  )

  const withPayouts = async (draw: () => Promise<void>) => {
    if (part !== 'holders') flushSync(() => setPart('classes'))
    try {
      await draw()
    } finally {
      setPart(part)
    }
  }

  const tried = capital.shareClasses.find(({ id }) => id === triedClass)

  /** Brings back a preset's inputs and terms. Terms of one's own that it doesn't know are asked about. */
  const applyPreset = async (preset: WaterfallPreset) => {
    const known = new Set(preset.class_overrides.map((entry) => entry.share_class_id))
    const lost = overrides.entries.filter((entry) => !known.has(entry.share_class_id))
    if (lost.length > 0) {
      const goOn = await confirm({
        title: `Use “${preset.name}”?`,
        description: `Your own terms for ${plural(lost.length, 'class', 'classes')} are not part of it and will be dropped.`,
        confirmLabel: 'Use preset',
      })
      if (!goOn) return false
    }
    await overrides.replaceOverrides(preset.class_overrides)
    setEdits(normalizeWaterfallPrefs(preset.prefs, settings.waterfall))
    return true
  }

  return (
    <>
      <Toolbar>
        <Switch
          label="Payout curve"
          checked={prefs.showCurve}
          onCheckedChange={(showCurve) => edit({ showCurve })}
        />
        <Switch
          label="Compare two prices"
          checked={prefs.compareMode}
          onCheckedChange={(compareMode) => edit({ compareMode })}
          className="ml-3"
        />
        <Button
          size="sm"
          variant="outline"
          className="ml-auto"
          onClick={() => setShowsPresets(true)}
        >
          <Bookmark aria-hidden />
          Presets
        </Button>
        <ExportMenu
          available={isSound}
          withPayouts={withPayouts}
          picture={picture}
          waterfall={waterfall}
          prefs={prefs}
          shareClasses={capital.shareClasses}
          overrides={overrides}
        />
      </Toolbar>

      <UnpricedClasses shareClasses={overrides.classes} />
      <div ref={picture} className="flex flex-col gap-5">
        <SalePrice
          prefs={prefs}
          waterfall={waterfall}
          series={series}
          onChange={edit}
          onPick={openPrice}
          mistake={part === 'deductions' ? undefined : Object.values(checks.errors)[0]}
          onOpenDeductions={() => setPart('deductions')}
        />
        <Toolbar className="justify-between">
          <SubTabBar subTabs={parts} activeSlug={part} onSelect={setPart} />
          {part === 'holders' && (
            <SearchField label="Search holders" value={search} onValueChange={setSearch} />
          )}
        </Toolbar>
        {part === 'classes' && (
          <ClassPayouts
            waterfall={waterfall}
            shareClasses={overrides.classes}
            overriddenIds={overrides.overriddenIds}
            colorOf={colorOf}
            shortenMoney={shortenMoney}
            onTryTerms={setTriedClass}
            onResetTerms={overrides.clearOverride}
          />
        )}
        {part === 'holders' && (
          <HolderPayouts
            result={listed}
            compared={compared}
            search={search}
            shortenMoney={shortenMoney}
          />
        )}
        {part === 'breakpoints' && (
          <BreakpointList
            breakpoints={waterfall.breakpoints}
            estimates={waterfall.estimates}
            onOpen={openPrice}
          />
        )}
        {part === 'deductions' && (
          <Deductions prefs={prefs} result={waterfall.result} checks={checks} onChange={edit} />
        )}
        {part === 'history' && (
          <WaterfallChangeHistory
            currencySymbol={waterfall.symbol}
            onRevert={({ field_key, old_value }) =>
              edit(
                normalizeWaterfallPrefs({ ...prefs, [field_key]: old_value }, settings.waterfall),
              )
            }
          />
        )}
        <p className="text-muted-foreground text-xs">
          {moneyWords(capital.safes, format)} Options and warrants count net of their strike price.
          {part === 'classes' && ' Press a preferred class to try other terms for it.'}
        </p>
      </div>

      {tried && (
        <ClassTermsDialog
          shareClass={tried}
          override={overrides.overrideOf(tried.id)}
          onSave={(terms) => overrides.setOverride(tried.id, terms)}
          clearOverride={() => overrides.clearOverride(tried.id)}
          onClose={() => setTriedClass(undefined)}
        />
      )}
      {showsPresets && (
        <PresetsDialog
          prefs={prefs}
          entries={overrides.entries}
          onApply={applyPreset}
          onClose={() => setShowsPresets(false)}
        />
      )}
    </>
  )
}
