import { Layers, SlidersHorizontal, Undo2 } from 'lucide-react'
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import type { ClassPayout } from '#lib/equity/waterfall/waterfall.ts'
import { preferenceText } from '../../classes/classWords.ts'
import { useColumns } from '../../parts/useColumns.ts'
import type { ShareClass } from '../../records/shareClasses.ts'
import {
  type ClassComparison,
  compareClassTotals,
  multipleText,
  percentOfExit,
} from './classRows.ts'
import type { Waterfall } from './useWaterfall.ts'

interface ClassPayoutsProps {
  waterfall: Waterfall
  /** With the terms that the user assumes. */
  shareClasses: readonly ShareClass[]
  overriddenIds: ReadonlySet<string>
  colorOf: (classId: string) => string
  shortenMoney: (amount: number) => string
  onTryTerms: (classId: string) => void
  onResetTerms: (classId: string) => Promise<void>
}

interface ClassLine extends ClassPayout {
  partOfExit: string
  comparison?: ClassComparison
}

const summed = { summed: true }
const totalB = ({ comparison }: ClassLine) => comparison?.totalB
const delta = ({ comparison }: ClassLine) => comparison?.delta

/** What each class receives, and of what it is made up. */
export function ClassPayouts({
  waterfall: { classes, result, compared },
  shareClasses,
  overriddenIds,
  colorOf,
  shortenMoney,
  onTryTerms,
  onResetTerms,
}: ClassPayoutsProps) {
  const { money } = useColumns()
  const { locale } = useNotation()
  const comparisons = new Map(compareClassTotals(result, compared).map((row) => [row.classId, row]))
  const lines = result.classPayout.map((payout) => ({
    ...payout,
    partOfExit: percentOfExit(payout.total, result.exitValue, locale),
    comparison: comparisons.get(payout.classId),
  }))
  const comparedAt = compared && shortenMoney(compared.exitValue)

  const participates = classes.some((one) => one.isParticipating)

  const columns = useMemo<Column<ClassLine>[]>(() => {
    const terms = new Map(shareClasses.map((one) => [one.id, preferenceText(one)]))
    return [
      {
        id: 'class',
        header: 'Class',
        width: participates && !comparedAt ? 180 : 230,
        sort: ({ className }) => className,
        cell: ({ classId, className }) => (
          <span className="flex items-center gap-2">
            <span
              aria-hidden
              className="size-2 shrink-0 rounded-full"
              style={{ background: colorOf(classId) }}
            />
            <span className="truncate">{className}</span>
            {overriddenIds.has(classId) && <Badge tone="warning">Yours</Badge>}
          </span>
        ),
        total: () => 'Total',
      },
      money('total', 'Receives', 145, (line) => line.total, summed),
      ...(comparedAt
        ? [
            money<ClassLine>('compared', `At ${comparedAt}`, 145, totalB, summed),
            money<ClassLine>('delta', 'Difference', 145, delta, summed),
          ]
        : []),
      {
        id: 'part',
        header: '% exit',
        align: 'right',
        width: 88,
        sort: ({ total }) => total,
        cell: ({ partOfExit }) => partOfExit,
      },
      {
        id: 'multiple',
        header: 'Return',
        align: 'right',
        width: 92,
        sort: ({ returnMultiple }) => returnMultiple,
        cell: ({ returnMultiple }) => multipleText(returnMultiple, locale),
      },
      ...(comparedAt
        ? []
        : [
            money<ClassLine>('preference', 'Preference', 142, (line) => line.liquidationPref),
            ...(participates
              ? [
                  money<ClassLine>(
                    'participation',
                    'Participation',
                    142,
                    (line) => line.participation,
                  ),
                ]
              : []),
            money<ClassLine>('common', 'As common', 142, (line) => line.commonPayout),
          ]),
      {
        id: 'terms',
        header: 'Terms',
        // Whoever converts gives these terms up.
        cell: ({ classId, converted }) =>
          converted ? (
            <Badge tone="primary">Converts</Badge>
          ) : (
            <span title={terms.get(classId)}>{terms.get(classId) ?? '—'}</span>
          ),
      },
    ]
  }, [shareClasses, overriddenIds, colorOf, money, comparedAt, participates, locale])

  const isPreferred = (classId: string) =>
    shareClasses.some(({ id, class_type: type }) => id === classId && type === 'preferred')
  const commandsOf = ({ classId }: ClassLine): Command[] => [
    {
      id: `waterfall.terms.${classId}`,
      label: 'Try other terms',
      icon: SlidersHorizontal,
      available: isPreferred(classId),
      run: () => onTryTerms(classId),
    },
    {
      id: `waterfall.reset.${classId}`,
      label: 'Use the company’s terms',
      icon: Undo2,
      available: overriddenIds.has(classId),
      run: () => onResetTerms(classId),
    },
  ]

  return (
    <DataTable
      label="Payouts by class"
      columns={columns}
      rows={lines}
      rowId={({ classId }) => classId}
      onOpen={({ classId }) => isPreferred(classId) && onTryTerms(classId)}
      rowCommands={commandsOf}
      empty={<EmptyState icon={Layers} title="No share classes yet" />}
    />
  )
}
