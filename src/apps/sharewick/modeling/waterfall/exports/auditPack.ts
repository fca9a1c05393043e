import { savePaper } from '#core/papers/savePaper.ts'
import { writeMoment } from '#core/ui/notation.ts'
import { antiDilutionLabels, antiDilutionType } from '#lib/equity/antiDilution.ts'
import type { WaterfallResult } from '#lib/equity/waterfall/waterfall.ts'
import type { Block, Column, Paper, Words } from '#lib/papers/paper.ts'
import { participationOptions } from '../../../classes/classWords.ts'
import type { ShareClass } from '../../../records/shareClasses.ts'
import type { ClassOverride, ClassOverrideEntry } from '../classOverrides.ts'
import { multipleText, percentOfExit } from '../classRows.ts'
import type { WaterfallPrefsAuditEntry } from '../useWaterfallPrefsAudit.ts'
import { prefText, type WaterfallPrefs, type WaterfallPrefsKey } from '../waterfallPrefs.ts'
import { overrideLabels, prefLabel, prefLabels } from '../waterfallWords.ts'
import { fileStem, utcDay, wholeMoney } from './breakpointFile.ts'

interface AuditPack {
  companyName: string
  userLabel: string
  workspaceName: string
  prefs: WaterfallPrefs
  overrides: ClassOverrideEntry[]
  /** As the company's record has them. */
  shareClasses: ShareClass[]
  history: WaterfallPrefsAuditEntry[]
  result: WaterfallResult
  currencySymbol: string
  /** How the company writes its numbers. */
  locale?: string
}

const participationText = (type: string | null | undefined) =>
  participationOptions.find(({ value }) => value === type)?.label ?? '—'

/** A term as people read it; a plain number for multiples and ranks. */
function termText(key: keyof ClassOverride, value: unknown): string {
  if (value === null || value === undefined) return '—'
  if (key === 'participation_type') return participationText(String(value))
  if (key === 'anti_dilution') return antiDilutionLabels[antiDilutionType(String(value))]
  return String(value)
}

const figures = (title: string): Column => ({ title, align: 'end' })
const heading = (text: string): Block => ({ kind: 'heading', level: 2, text })
const table = (columns: Column[], rows: Words[][], totals?: Words[][]): Block => ({
  kind: 'table',
  columns,
  rows,
  ...(totals && { totals }),
})

/** What an analysis rests on, in the order in which someone checks it. */
function auditPackPaper(pack: AuditPack, now = new Date()): Paper {
  const { companyName, prefs, overrides, shareClasses, history, result, currencySymbol, locale } =
    pack
  const money = (amount: number) => wholeMoney(amount, currencySymbol, locale)
  const own = new Map(overrides.map((entry) => [entry.share_class_id, entry.overrides]))

  const changedTerms = shareClasses.flatMap((shareClass) => {
    const override = own.get(shareClass.id) ?? {}
    return (Object.keys(overrideLabels) as (keyof ClassOverride)[])
      .filter((key) => override[key] !== undefined)
      .map((key) => [
        shareClass.name,
        overrideLabels[key],
        termText(key, shareClass[key]),
        termText(key, override[key]),
      ])
  })

  return {
    title: `${companyName} — Waterfall audit pack`,
    author: pack.userLabel,
    face: 'sans',
    margin: 18,
    blocks: [
      { kind: 'heading', level: 1, text: 'Waterfall audit pack' },
      {
        kind: 'paragraph',
        text: `${companyName} · workspace ${pack.workspaceName} · prepared by ${pack.userLabel} on ${writeMoment(now)}`,
      },
      heading('From the sale price to the holders'),
      table(
        [{ title: 'Step' }, figures('Amount')],
        [
          ['Exit value', money(result.exitValue)],
          ['Less expenses', money(result.expenses)],
          ['Less escrow holdback', money(result.escrowHoldbackAmount)],
          ['Less management carve-out', money(result.managementCarveOut)],
          ['Not claimed by anyone', money(result.residual)],
        ],
        [['Distributed to holders', money(result.totalDistributed)]],
      ),
      heading('What each class receives'),
      table(
        [
          { title: 'Share class' },
          figures('Preference'),
          figures('Participation'),
          figures('As common'),
          figures('Total'),
          figures('% of exit'),
          figures('Return'),
        ],
        result.classPayout.map((payout) => [
          payout.className + (payout.converted ? ' (converted)' : ''),
          money(payout.liquidationPref),
          money(payout.participation),
          money(payout.commonPayout),
          money(payout.total),
          percentOfExit(payout.total, result.exitValue, locale),
          multipleText(payout.returnMultiple, locale),
        ]),
        [['Total', '', '', '', money(result.totalDistributed), '', '']],
      ),
      {
        kind: 'paragraph',
        small: true,
        text: 'SAFEs and notes get their money back, or what the shares of their cap are worth if that is more. Options and warrants count net of their strike price.',
      },
      heading('Inputs'),
      table(
        [{ title: 'Input' }, figures('Value')],
        (Object.keys(prefLabels) as WaterfallPrefsKey[]).map((key) => [
          prefLabels[key],
          prefText(key, prefs[key], currencySymbol, locale),
        ]),
      ),
      heading('Terms in the company’s record'),
      table(
        [
          { title: 'Share class' },
          figures('Issue price'),
          figures('Preference'),
          { title: 'Participation' },
          figures('Cap'),
          figures('Seniority'),
          { title: 'Anti-dilution' },
        ],
        shareClasses
          .filter((one) => one.class_type === 'preferred')
          .map((one) => [
            one.name,
            currencySymbol +
              (one.original_issue_price ?? one.price_per_share ?? 0).toLocaleString(locale, {
                maximumFractionDigits: 20,
              }),
            `${one.liquidation_preference}×`,
            participationText(one.participation_type),
            one.participation_cap === null ? '—' : `${one.participation_cap}×`,
            String(one.seniority),
            termText('anti_dilution', one.anti_dilution),
          ]),
      ),
      heading('Terms assumed for this analysis'),
      changedTerms.length > 0
        ? table(
            [
              { title: 'Share class' },
              { title: 'Term' },
              figures('Company’s record'),
              figures('Assumed'),
            ],
            changedTerms,
          )
        : { kind: 'paragraph', text: 'None: the analysis uses the company’s own terms.' },
      heading('Changes to the inputs'),
      history.length > 0
        ? table(
            [{ title: 'When' }, { title: 'Input' }, figures('Before'), figures('After')],
            history.map((entry) => [
              writeMoment(entry.changed_at),
              prefLabel(entry.field_key),
              prefText(entry.field_key, entry.old_value, currencySymbol, locale),
              prefText(entry.field_key, entry.new_value, currencySymbol, locale),
            ]),
          )
        : { kind: 'paragraph', text: 'None recorded.' },
    ],
  }
}

export const exportWaterfallAuditPackPdf = (pack: AuditPack): Promise<void> =>
  savePaper(
    auditPackPaper(pack),
    'pdf',
    `${fileStem(pack.companyName)}_Waterfall_Audit-Pack_${utcDay()}`,
  )
