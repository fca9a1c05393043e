/*
 * Lets the user pick one translated file and lists what the checks find in it, filtered by
 * severity. The choice is a translation id, since a file is checked separately in each language.
 * The picked translation's segments, the rules, the patterns and the terms flow into
 * `useFileIssues`, whose findings are flattened, counted and shown in a list that renders only the
 * rows near the viewport. From there a finding opens its segment in the editor or, with the right
 * to edit, is fixed on the spot.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { CheckCheck, FileCheck2 } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { getLanguageName } from '#lib/localisation/languages.ts'
import { useVersalo } from '../parts/useVersalo.ts'
import { files, type SourceFile, type Translation, translations } from '../records/files.ts'
import { patternRules, useQaRules } from '../records/qaRules.ts'
import { keptSegments } from '../records/segments.ts'
import { useTermFinder } from '../terms/useTerms.ts'
import { IssueRow } from './IssueList.tsx'
import { severityCounts } from './qaReport.ts'
import type { QaIssue } from './runQaChecks.ts'
import { useFileIssues } from './useFileIssues.ts'

/** All findings in one file and language, chosen here. */
export function FileIssues() {
  const { workspaceId } = useVersalo()
  const { rows: allFiles, query } = files.useList(workspaceId)
  const { rows: all } = translations.useList(workspaceId)
  // Stays undefined until the user picks something; until then the first option stands in, without
  // being stored.
  const [chosen, setChosen] = useState<string>()
  const names = new Map(allFiles.map((file) => [file.id, file]))
  // Translations and files come from two separate lists, so a translation whose file isn't among
  // the loaded ones is left out and can't be picked.
  const options = all.flatMap(({ id, file_id, language }) => {
    const file = names.get(file_id)
    return file ? [{ value: id, text: `${file.original_name}, ${getLanguageName(language)}` }] : []
  })
  const translation = all.find(({ id }) => id === (chosen ?? options[0]?.value))
  const file = names.get(translation?.file_id ?? '')
  if (!query.data) return <ListSkeleton />
  if (!translation || !file) {
    return (
      <EmptyState
        icon={FileCheck2}
        title="Nothing to check yet"
        description="Once a project has a file, you see here what the checks find in it."
        className="m-auto"
      />
    )
  }
  // The key makes React build `Issues` anew for each translation, so the severity filter starts at
  // "All" again and nothing of the previous file's state carries over.
  return (
    <>
      <Combobox
        aria-label="File"
        className="w-96 max-w-full shrink-0"
        options={options}
        value={translation.id}
        onValueChange={setChosen}
      />
      <Issues key={translation.id} file={file} translation={translation} />
    </>
  )
}

/**
 * 'all' isn't a severity but means no filter. `as const` keeps the values as literal types, from
 * which the type of the filter state below is derived.
 */
const severities = [
  { value: 'all', label: 'All' },
  { value: 'error', label: 'Errors' },
  { value: 'warning', label: 'Warnings' },
  { value: 'info', label: 'Info' },
] as const

function Issues({ file, translation }: { file: SourceFile; translation: Translation }) {
  const { open } = useFrame()
  const { workspaceId = '', canEdit } = useVersalo()
  const list = useKeptList(keptSegments, translation.id)
  const { rules, profile } = useQaRules(workspaceId)
  const { rows: patterns } = patternRules.useList(workspaceId)
  const [source, target] = [file.source_language, translation.language]
  // The memo hands over the same object as long as workspace and languages are unchanged. A fresh
  // object on each render would look like a new request to anything that compares it by identity.
  const termsIn = useTermFinder(
    useMemo(() => ({ workspaceId, source, target }), [workspaceId, source, target]),
  )
  const { bySegment, isDone } = useFileIssues({
    segments: list.rows,
    rules,
    profile,
    patterns,
    termsIn,
    source,
    target,
  })
  const [severity, setSeverity] = useState<(typeof severities)[number]['value']>('all')
  // The findings come grouped by segment; the flat list keeps the order of the map, and within a
  // segment the order of its findings.
  const issues = useMemo(() => [...bySegment.values()].flat(), [bySegment])
  const shown = severity === 'all' ? issues : issues.filter((issue) => issue.severity === severity)
  // Counted from all findings and not from the filtered ones, so the figures in the toolbar stay
  // the same while the filter changes.
  const { errors, warnings, infos } = severityCounts(issues)
  // Writes the suggested text only if the segment still holds the text that was checked. If the
  // check saw "Hallo  Welt" and somebody has since written "Hallo, Welt", the comparison fails and
  // nothing is changed. Testing `fixed` against undefined lets an empty text count as a fix. The
  // segment becomes a draft with a match of 0, so a confirmed one has to be confirmed again.
  const fix = ({ segmentId, fixed, checked }: QaIssue) =>
    fixed !== undefined &&
    // Somebody may have written since.
    list.rows.find(({ id }) => id === segmentId)?.target_text === checked &&
    list.change({
      changed: new Map([
        [
          segmentId,
          { target_text: fixed, status: 'draft' as const, match_percent: 0, revision_type: 'edit' },
        ],
      ]),
    })
  // Waits for the checks as well as for the segments, as a half-finished run could otherwise show
  // "Nothing found" too early. It has to stay below the hooks, which must run on every render.
  if (!list.query.data || !isDone) return <ListSkeleton />
  return (
    <>
      <Toolbar>
        <Select
          aria-label="How bad"
          className="w-36"
          options={[...severities]}
          value={severity}
          onValueChange={setSeverity}
        />
        <p className="text-muted-foreground">
          {counted(errors, 'error')}, {counted(warnings, 'warning')}, {infos} to know
        </p>
      </Toolbar>
      {shown.length === 0 ? (
        <EmptyState
          icon={CheckCheck}
          title="Nothing found"
          description="What isn’t translated yet isn’t checked."
          className="m-auto"
        />
      ) : (
        <IssueRows
          issues={shown}
          onOpen={({ segmentId }) => open(`editor/${translation.id}?segment=${segmentId}`)}
          onFix={canEdit ? fix : undefined}
        />
      )}
    </>
  )
}

interface IssueRowsProps {
  issues: readonly QaIssue[]
  onOpen: (issue: QaIssue) => void
  /**
   * Left out for those who can't edit, which hides the fix button in every row.
   */
  onFix?: (issue: QaIssue) => unknown
}

/**
 * Renders only the rows in view and ten more on either side, as a large file may have very many
 * findings. The list gets the full height, so the scrollbar is right, and each row is moved to its
 * place by a transform.
 */
function IssueRows({ issues, onOpen, onFix }: IssueRowsProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useVirtualizer({
    count: issues.length,
    getScrollElement: () => scroller.current,
    // Only a first guess in pixels. Once a row is rendered, `measureElement` takes its real
    // height, which varies with detail and snippets, and finds out which row it is from
    // `data-index`.
    estimateSize: () => 44,
    // Measured heights are remembered by this key. With the plain index, a filter or a fix that
    // shifts the rows would give a finding the height of another.
    getItemKey: (i) => issues[i]!.id,
    overscan: 10,
  })
  return (
    <div ref={scroller} className="min-h-60 flex-1 overflow-y-auto rounded-lg border bg-card">
      <ul className="relative" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ key, index, start }) => {
          const issue = issues[index]!
          return (
            <li
              key={key}
              ref={rows.measureElement}
              data-index={index}
              className="absolute inset-x-0 top-0"
              style={{ transform: `translateY(${start}px)` }}
            >
              <IssueRow
                issue={issue}
                onOpen={() => onOpen(issue)}
                onFix={onFix && (() => onFix(issue))}
              />
            </li>
          )
        })}
      </ul>
    </div>
  )
}
