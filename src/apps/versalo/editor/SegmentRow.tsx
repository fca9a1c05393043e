/*
 * Draws one row of the segment list: a checkbox while somebody selects, the number, the source,
 * the translation, and a column with the status and its badges. The row holds no state of its own.
 * What it shows comes in through the segment and its marks, and what somebody does goes out
 * through callbacks. The translation's cell shows the children if there are any, and otherwise a
 * button with the text that activates the row. StatusMenu, which the row uses for its status
 * column, is exported for use elsewhere too.
 */
import { Bookmark, ChevronDown, MessageSquare, Repeat, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { DropdownMenu, MenuGroup, MenuItem } from '#core/ui/Menu.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { isRightToLeft } from '#lib/localisation/languages.ts'
import type { TmMatch } from '../memory/matches.ts'
import type { RepetitionInfo } from '../parts/repetitions.ts'
import { SegmentText } from '../parts/SegmentText.tsx'
import { statusLook, statusOptions } from '../parts/statuses.ts'
import { verdicts } from '../parts/verdicts.ts'
import type { QaIssue } from '../qa/runQaChecks.ts'
import type { Segment, SegmentStatus } from '../records/segments.ts'
import { TmMatchBadge } from './TmMatchBadge.tsx'

/**
 * What a row shows besides the segment's own fields. A badge without its mark is left out
 * altogether: no repetition, no issues or a commentCount of 0 draw nothing.
 */
export interface RowMarks {
  repetition?: RepetitionInfo
  commentCount: number
  /** What the checks found. */
  issues: readonly Pick<QaIssue, 'severity'>[]
  isBookmarked: boolean
  /**
   * The colour marks the left border only while the row isn't active, since the active row has its
   * own border colour. The name is shown in both cases.
   */
  peer?: { displayName: string; color: string }
  /** Of the active one: the best that the memory knows. */
  match?: TmMatch
}

interface SegmentRowProps {
  segment: Segment
  isActive: boolean
  marks: RowMarks
  /**
   * The code of the source language, not the text: it sets lang and the reading direction of the
   * cell. The same goes for target, while both texts come from the segment.
   */
  source: string
  target: string
  /**
   * Goes to SegmentText for the source and for the translation of a row that isn't being edited.
   */
  find: string
  isDense: boolean
  /**
   * Governs the status menu alone. A row that can't be edited can still be selected and activated.
   */
  canEdit: boolean
  /** The source column's share, twice. */
  split: number
  /** While somebody selects. */
  selected?: ReadonlySet<string>
  /**
   * Gets a new set with the change in it; the set that was passed in is left as it is.
   */
  onSelect: (selected: ReadonlySet<string>) => void
  /**
   * Must bear being called twice for one click: the button with the translation calls it, then the
   * click rises to the row, which calls it again if the row was inactive and nobody selects.
   */
  onActivate: () => void
  onStatusChange: (status: SegmentStatus) => void
  /** The field of the active row. */
  children?: ReactNode
}

/**
 * Looked up by the groupIndex of a repetition, so the order here decides the colour: group 0 gets
 * text-primary, group 5 the muted one.
 */
const repetitionColors = [
  'text-primary',
  'text-success',
  'text-warning',
  'text-destructive',
  'text-chart-4',
  'text-muted-foreground',
]

/**
 * While selected is given, a click on the row no longer activates it, and only the button with the
 * translation does. The checkbox puts its id into a copy of the set and filters it out again when
 * it is unticked, so a tick never adds an id twice. The columns share the room as split to 2 -
 * split: 1 makes halves, and 1.4 leaves the translation 0.6, which is three tenths.
 */
export function SegmentRow({
  segment,
  isActive,
  marks,
  source,
  target,
  find,
  isDense,
  canEdit,
  split,
  selected,
  onSelect,
  onActivate,
  onStatusChange,
  children,
}: SegmentRowProps) {
  // A match_percent of 0 shows no badge. Above 0 the badge appears even without a match in marks;
  // it then gets empty texts and shows the bare percentage.
  const {
    segment_number,
    source_text,
    target_text,
    status,
    match_percent,
    context_before,
    context_after,
    tags,
  } = segment
  const { repetition, commentCount, issues, isBookmarked, peer, match } = marks
  // Stays undefined where review_status is none of the known verdicts, and then no icon is drawn.
  const verdict = verdicts.find(({ value }) => value === segment.review_status)
  // The lines under the source of the active row. A tag that already occurs within context_after
  // is left out so it isn't read twice: with the tags 'home' and 'menu' and a context_after of
  // 'menu.title', only 'home' gets its own line. Without a context_after all tags stay. Empty
  // parts are dropped, and if nothing is left the paragraph is not drawn.
  const about = [
    context_before && `Context: ${context_before}`,
    // The key of a text often says where it is used.
    ...tags.filter((tag) => !context_after?.includes(tag)),
    context_after,
  ]
    .filter(Boolean)
    .join('\n')
  // Shared by the source cell and the translation's button, so that both texts break and line up
  // alike. min-w-0 lets a flex column become narrower than its longest word, and pre-wrap keeps
  // the line breaks of the text.
  const text = cn('min-w-0 whitespace-pre-wrap break-words px-2', isDense ? 'py-0.5' : 'py-1')
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the translation inside is the button
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      data-active={isActive ? '' : undefined}
      onClick={() => !isActive && !selected && onActivate()}
      className={cn(
        'flex items-start border-b border-l-2 border-l-transparent',
        isDense ? 'py-0.5' : 'py-1.5',
        isActive ? 'border-l-primary bg-primary-tint/40' : 'hover:bg-muted',
      )}
      style={peer && !isActive ? { borderLeftColor: peer.color } : undefined}
    >
      {selected && (
        <span className="px-1.5 py-1">
          <Checkbox
            aria-label={`Select segment ${segment_number}`}
            checked={selected.has(segment.id)}
            onCheckedChange={(isOn) =>
              onSelect(new Set([...selected, segment.id].filter((id) => isOn || id !== segment.id)))
            }
          />
        </span>
      )}
      <span className="flex w-12 shrink-0 flex-col items-end gap-0.5 px-1.5 py-1 text-muted-foreground text-xs tabular-nums">
        {segment_number}
        {isBookmarked && (
          <Bookmark aria-label="Bookmarked" className="size-3 fill-warning text-warning" />
        )}
      </span>
      <div
        className={text}
        lang={source}
        dir={isRightToLeft(source) ? 'rtl' : 'ltr'}
        style={{ flex: `${split} 1 0` }}
      >
        <SegmentText text={source_text} find={find} />
        {isActive && about && (
          <p className="mt-1 max-h-40 overflow-y-auto whitespace-pre-wrap break-words text-muted-foreground text-xs">
            {about}
          </p>
        )}
      </div>
      <div style={{ flex: `${2 - split} 1 0` }} className="min-w-0">
        {children || (
          <button
            type="button"
            aria-label={`Translate segment ${segment_number}`}
            lang={target}
            dir={isRightToLeft(target) ? 'rtl' : 'ltr'}
            className={cn(text, 'block min-h-6 w-full cursor-text text-start')}
            onClick={onActivate}
          >
            {target_text ? (
              <SegmentText text={target_text} find={find} />
            ) : (
              <span className="text-muted-foreground">—</span>
            )}
          </button>
        )}
      </div>
      <div className="flex w-32 shrink-0 flex-col items-start gap-1 px-1">
        <StatusMenu status={status} onStatusChange={onStatusChange} disabled={!canEdit} />
        <span className="flex flex-wrap items-center gap-1.5 px-1 text-xs empty:hidden">
          {match_percent > 0 && (
            <TmMatchBadge
              sourceText={source_text}
              matchSourceText={match?.entry.source_text ?? ''}
              matchTargetText={match?.entry.target_text ?? ''}
              matchPercent={match_percent}
            />
          )}
          {repetition && (
            <Tooltip
              content={`${repetition.isFirst ? 'First occurrence' : 'Repetition'} — ${repetition.count} identical segments`}
            >
              <span
                className={cn('flex items-center gap-0.5', repetitionColors[repetition.groupIndex])}
              >
                <Repeat aria-hidden className="size-3" />×{repetition.count}
              </span>
            </Tooltip>
          )}
          {issues.length > 0 && (
            <span
              title={`${issues.length} found by checks`}
              className={cn(
                'flex items-center gap-0.5',
                issues.some(({ severity }) => severity === 'error')
                  ? 'text-destructive'
                  : 'text-warning',
              )}
            >
              <TriangleAlert aria-hidden className="size-3" />
              {issues.length}
            </span>
          )}
          {verdict && (
            <span title={verdict.told} className={verdict.color}>
              <verdict.icon aria-label={verdict.told} className="size-3.5" />
            </span>
          )}
          {commentCount > 0 && (
            <span title="Comments" className="flex items-center gap-0.5 text-muted-foreground">
              <MessageSquare aria-hidden className="size-3" />
              {commentCount}
            </span>
          )}
          {peer && (
            <span className="truncate" style={{ color: peer.color }}>
              {peer.displayName}
            </span>
          )}
        </span>
      </div>
    </div>
  )
}

interface StatusMenuProps {
  status: SegmentStatus
  onStatusChange: (status: SegmentStatus) => void
  disabled?: boolean
}

/**
 * Shows the current status as the trigger and lists statusOptions in the menu. The current one is
 * marked but can still be chosen, so onStatusChange may get the status that is already set. The
 * row disables it by canEdit alone, so a locked segment can be given another status here.
 */
export function StatusMenu({ status, onStatusChange, disabled }: StatusMenuProps) {
  const current = statusLook(status)
  return (
    <DropdownMenu
      align="end"
      trigger={
        <button
          type="button"
          disabled={disabled}
          className="flex h-6 max-w-full items-center gap-1.5 rounded-sm px-1 text-xs hover:bg-accent disabled:opacity-60"
        >
          <span aria-hidden className={cn('size-2 shrink-0 rounded-full', current.color)} />
          <span className="truncate">{current.label}</span>
          <ChevronDown aria-hidden className="size-3 shrink-0 text-muted-foreground" />
        </button>
      }
    >
      <MenuGroup label="Set Status">
        {statusOptions.map(({ value, label, icon }) => (
          <MenuItem key={value} icon={icon} onClick={() => onStatusChange(value)}>
            <span className={value === status ? 'font-semibold' : undefined}>
              {label}
              {value === status && ' ✓'}
            </span>
          </MenuItem>
        ))}
      </MenuGroup>
    </DropdownMenu>
  )
}
