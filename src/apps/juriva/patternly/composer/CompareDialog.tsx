/*
 * Compares two texts of one template in a dialog; each side is either a stored version or the text
 * as it is typed now. The two picks decide what is fetched, and once both documents are there,
 * diffTemplateVersions turns them into a list of segments. One of two views draws that list, side
 * by side or as one column of signed rows. Both views take the same segments, so a change of
 * layout needs no new diff. Until both documents are there, a spinner stands in their place.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import type { RichDocument } from '#lib/richText/document.ts'
import { diffTemplateVersions, type VersionDiffSegment } from '#lib/templates/diffVersions.ts'
import { type TemplateVersion, versionText } from '../records/versions.ts'

interface CompareDialogProps {
  /**
   * The order matters: the first version that differs from the typed text is the one picked at the
   * start.
   */
  versions: readonly TemplateVersion[]
  /** The text as it is typed now. */
  current: RichDocument
  /** The version that says the same as the text, if any does. */
  sameAs?: string
  onClose: () => void
}

/**
 * Stands among the version ids as the choice for the typed text, so no version may have this word
 * as its id.
 */
const now = 'now'

/** What two versions of a template say differently. */
export function CompareDialog({ versions, current, sameAs, onClose }: CompareDialogProps) {
  const { shortMoment } = useNotation()
  // Starts from the first version that isn't the same as the typed text, so that the dialog opens
  // on a difference where there is one. With versions a and b and sameAs set to a, it starts at b.
  // If a is the only version, a is taken all the same, and with no versions both sides are the
  // typed text.
  const [left, setLeft] = useState(
    () => (versions.find(({ id }) => id !== sameAs) ?? versions[0])?.id ?? now,
  )
  const [right, setRight] = useState(now)
  const [layout, setLayout] = useState<'sides' | 'unified'>('sides')
  // Hooks can't be called conditionally, so the query is declared for the typed text too and
  // merely switched off.
  const before = useQuery({ ...versionText(left), enabled: left !== now })
  const after = useQuery({ ...versionText(right), enabled: right !== now })
  const [from, to] = [left === now ? current : before.data, right === now ? current : after.data]
  // Undefined as long as one side has no document, which shows the spinner. An empty list of
  // segments still counts as a result, and every() is true for it, so it reads as no difference.
  const segments = useMemo(() => from && to && diffTemplateVersions(from, to), [from, to])
  const options = [
    { value: now, label: 'As it is now' },
    ...versions.map(({ id, version, created_at }) => ({
      value: id,
      label: `v${version} · ${shortMoment(created_at)}`,
    })),
  ]
  // The two views must keep the same props, since the choice between them is made here and drawn
  // in one place below.
  const View = layout === 'sides' ? VersionSideBySideDiff : VersionUnifiedDiff
  return (
    <Dialog open onOpenChange={onClose} title="Compare versions" size="xl" isLive>
      <DialogBody className="pb-5">
        <div className="flex flex-wrap items-end gap-3">
          <Field label="From" className="w-64">
            <Select options={options} value={left} onValueChange={setLeft} />
          </Field>
          <Field label="To" className="w-64">
            <Select options={options} value={right} onValueChange={setRight} />
          </Field>
          <SegmentedControl
            label="Layout"
            className="ml-auto"
            value={layout}
            onValueChange={setLayout}
            options={[
              { value: 'sides', label: 'Side by side' },
              { value: 'unified', label: 'One list' },
            ]}
          />
        </div>
        {segments ? (
          segments.every(({ kind }) => kind === 'equal') ? (
            <p className="py-8 text-center text-muted-foreground">They say the same.</p>
          ) : (
            <View segments={segments} />
          )
        ) : (
          <Spinner />
        )}
      </DialogBody>
    </Dialog>
  )
}

/**
 * Keyed by the kind of a segment. The unified rows take their kinds from these keys as well.
 */
const tints = {
  equal: '',
  changed: 'bg-warning-tint',
  removed: 'bg-destructive-tint',
  added: 'bg-success-tint',
}

interface DiffProps {
  segments: readonly VersionDiffSegment[]
}

/**
 * Draws one grid row for each segment. A side that is missing keeps its cell, faded and with a dot
 * for its number, so that the two columns stay level. Indexes count from zero and are shown from
 * one: index 0 reads as 1.
 */
function VersionSideBySideDiff({ segments }: DiffProps) {
  return (
    <div className="overflow-hidden rounded-lg border">
      {segments.map(({ kind, left, right }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: segments are told apart by their place.
        <div key={i} className="grid grid-cols-2 divide-x border-b last:border-b-0">
          {[left, right].map((side, at) => (
            <p
              key={at === 0 ? 'left' : 'right'}
              dir="auto"
              className={cn('flex min-w-0 gap-3 px-3 py-1.5', tints[kind], !side && 'opacity-30')}
            >
              <span className="w-6 shrink-0 text-right text-muted-foreground text-xs tabular-nums">
                {side ? side.index + 1 : '·'}
              </span>
              <span className="wrap-anywhere min-w-0 whitespace-pre-line">{side?.text}</span>
            </p>
          ))}
        </div>
      ))}
    </div>
  )
}

interface UnifiedRow {
  kind: keyof typeof tints
  sign: string
  text: string
}

/**
 * Flattens segments into rows that carry a sign. A changed segment becomes two rows, the old text
 * before the new: "30 days" against "14 days" gives "− 30 days" and then "+ 14 days". So no row is
 * of the kind 'changed', and an equal segment shows its left text once, with a non-breaking space
 * to hold the place of the sign.
 */
function VersionUnifiedDiff({ segments }: DiffProps) {
  const rows = segments.flatMap(({ kind, left, right }): UnifiedRow[] =>
    kind === 'equal'
      ? [{ kind, sign: '\u00a0', text: left.text }]
      : [
          ...(left ? [{ kind: 'removed' as const, sign: '−', text: left.text }] : []),
          ...(right ? [{ kind: 'added' as const, sign: '+', text: right.text }] : []),
        ],
  )
  return (
    <div className="overflow-hidden rounded-lg border">
      {rows.map(({ kind, sign, text }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows are told apart by their place.
        <p key={i} dir="auto" className={cn('flex gap-3 px-3 py-1', tints[kind])}>
          <span
            className={cn(
              'w-4 shrink-0',
              kind === 'removed' && 'text-destructive',
              kind === 'added' && 'text-success',
            )}
          >
            {sign}
          </span>
          <span className="wrap-anywhere min-w-0 whitespace-pre-line">{text}</span>
        </p>
      ))}
    </div>
  )
}
