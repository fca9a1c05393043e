import {
  ArrowLeft,
  Bookmark,
  ChartNoAxesColumn,
  Check,
  CheckCheck,
  Database,
  FileCheck2,
  Keyboard,
  Languages,
  Lock,
  PanelRight,
  Repeat,
  Rows3,
  Rows4,
  Sparkles,
  SquareCheck,
} from 'lucide-react'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { usePresence } from '#core/talk/presence.ts'
import { ViewerAvatarStack } from '#core/talk/ViewerAvatarStack.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import { toast } from '#core/ui/toast.tsx'
import { getLanguageName } from '#lib/localisation/languages.ts'
import { readNumber } from '#lib/read.ts'
import { saveTranslatedFile } from '../exchange/exports.ts'
import { ReturnedFileDialog } from '../exchange/ReturnedFileDialog.tsx'
import { fillKnown } from '../memory/fillKnown.ts'
import type { TmMatch } from '../memory/matches.ts'
import { countUse, useMatches } from '../memory/useMatches.ts'
import { propagations, repetitionMap } from '../parts/repetitions.ts'
import { useVersalo } from '../parts/useVersalo.ts'
import { checkSegment, type QaIssue } from '../qa/runQaChecks.ts'
import { useFileIssues } from '../qa/useFileIssues.ts'
import { useCommentCounts } from '../records/comments.ts'
import { files, type SourceFile, type Translation, translations } from '../records/files.ts'
import { startMachine, useMachineRun } from '../records/machineRuns.ts'
import type { Project } from '../records/projects.ts'
import { patternRules, useQaRules } from '../records/qaRules.ts'
import type { Segment } from '../records/segments.ts'
import { useUserSettings } from '../settings/userSettings.ts'
import { useTermFinder, useTermsIn } from '../terms/useTerms.ts'
import { AnalysisDialog } from './AnalysisDialog.tsx'
import { BookmarksMenu } from './BookmarksMenu.tsx'
import { ColumnHeads } from './ColumnHeads.tsx'
import { ConfirmWarning } from './ConfirmWarning.tsx'
import { ExportMenu } from './ExportMenu.tsx'
import { FileTabs } from './FileTabs.tsx'
import { FilterBar } from './FilterBar.tsx'
import { matchesFilterCondition, noFilter, type SegmentFilter } from './filters.ts'
import { LoadingSegments } from './LoadingSegments.tsx'
import { MachineRun } from './MachineRun.tsx'
import { Minimap } from './Minimap.tsx'
import { askForTranslation } from './ModelProposal.tsx'
import { pseudoTranslate } from './pseudoTranslate.ts'
import { SegmentGrid } from './SegmentGrid.tsx'
import { SegmentRow } from './SegmentRow.tsx'
import { ShortcutsDialog } from './ShortcutsDialog.tsx'
import { SidePanel, type SideTab } from './SidePanel.tsx'
import { useSnippets } from './snippets.ts'
import { TargetField } from './TargetField.tsx'
import { segmentIn, useEditor } from './useEditor.ts'
import { useEditorKeys } from './useEditorKeys.ts'

interface SegmentEditorProps {
  project: Project
  file: SourceFile
  translation: Translation
  /** Where it begins. */
  segmentId?: string
}

const begun = { segmentId: '' }
const readIds = (stored: unknown) => new Set(Array.isArray(stored) ? (stored as string[]) : [])

/** Where a file is translated: its segments, and beside them all that helps with the one in front. */
export function SegmentEditor({ project, file, translation, segmentId }: SegmentEditorProps) {
  const { open } = useFrame()
  const { figure } = useNotation()
  const { workspaceId = '', userId, canEdit, isAdmin } = useVersalo()
  const { settings } = useUserSettings()
  const { preferences } = settings
  const source = file.source_language
  const target = translation.language
  const languages = useMemo(() => ({ workspaceId, source, target }), [workspaceId, source, target])

  const [filter, setFilter] = useState<SegmentFilter>(noFilter)
  const [isDense, setDense] = useStoredValue('versalo-dense', (stored) => stored === true)
  const [split, setSplit] = useStoredValue('versalo-split', (stored) =>
    Math.min(1.4, Math.max(0.6, readNumber(stored, 1))),
  )
  const [marked, storeMarked] = useStoredValue(
    `versalo-bookmarks/${translation.id}`,
    (stored) => stored,
  )
  const bookmarked = useMemo(() => readIds(marked), [marked])
  const [selected, setSelected] = useState<ReadonlySet<string>>()
  const [warned, setWarned] = useState<{ segment: Segment; issues: QaIssue[]; goesOn: boolean }>()
  const [panel, setPanel] = useState<SideTab | undefined>('help')
  const [dialog, setDialog] = useState<'return' | 'keys' | 'analysis'>()
  const search = useRef<HTMLInputElement>(null)

  const commentCounts = useCommentCounts(translation.id)
  const { rules, profile } = useQaRules(workspaceId)
  const { rows: patterns } = patternRules.useList(workspaceId)
  const termsOf = useTermFinder(languages)
  /** What the checks found so far, for the filter, which comes before them. */
  const withIssues = useRef<ReadonlyMap<string, unknown>>(new Map())
  const isShown = useCallback(
    (segment: Segment) => {
      const { conditions, only } = filter
      const words = filter.search.trim().toLowerCase()
      if (words && !`${segment.source_text}\n${segment.target_text}`.toLowerCase().includes(words))
        return false
      if (only === 'bookmarks' && !bookmarked.has(segment.id)) return false
      if (only === 'comments' && !commentCounts.has(segment.id)) return false
      if (only === 'issues' && !withIssues.current.has(segment.id)) return false
      return conditions.every((condition) => matchesFilterCondition(segment, condition))
    },
    [filter, bookmarked, commentCounts],
  )
  const editor = useEditor({
    translationId: translation.id,
    segmentId,
    canEdit,
    propagates: settings.auto_propagate,
    isShown: filter === noFilter ? undefined : isShown,
  })
  const { segments, active, shown } = editor
  const { bySegment, slow } = useFileIssues({
    segments,
    rules,
    profile,
    patterns,
    termsIn: termsOf,
    source,
    target,
  })
  withIssues.current = bySegment
  const issues = useMemo(() => [...bySegment.values()].flat(), [bySegment])
  // Sources stay as they are, and there may be fifty thousand.
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  const repetitions = useMemo(() => repetitionMap(segments), [segments.length])

  const text = active?.source_text ?? ''
  const { matches } = useMatches(languages, text, project.id, preferences.leastMatch)
  const terms = useTermsIn(languages, text)
  const model = useAiCall(askForTranslation)
  const isModelReady = useAiReady()
  const run = useMachineRun(translation.id)
  const { expandShortcodes } = useSnippets()

  const { people, update } = usePresence('versalo-presence-', translation.id, begun)
  const activeId = active?.id
  useEffect(() => update({ segmentId: activeId ?? '' }), [update, activeId])
  const peers = useMemo(
    () =>
      new Map(
        people
          .filter((person) => person.userId !== userId)
          .map((person) => [person.segmentId, person]),
      ),
    [people, userId],
  )

  const confirm = (goesOn: boolean, isSure = false) => {
    if (!active || !canEdit) return
    const own = editor.typed.current
    const target_text = own?.id === active.id ? own.text : active.target_text
    const found = checkSegment({ ...active, target_text }, rules, terms, languages)
    const counts = found.filter(({ severity }) => severity !== 'info')
    if (!isSure && preferences.checksOnConfirm && counts.length > 0) {
      return setWarned({ segment: active, issues: found, goesOn })
    }
    setWarned(undefined)
    editor.confirm(active.id)
    if (goesOn) editor.goToNext()
  }
  const applyMatch = (match: TmMatch, own = match.entry.target_text) => {
    if (!active || !canEdit) return
    const status = match.matchPercent === 100 ? 'translated' : 'draft'
    if (!editor.put(active.id, own, { match_percent: match.matchPercent, status })) return
    void countUse(match.entry.id)
    return true
  }
  const toggleBookmark = () => {
    if (!activeId) return
    const next = new Set(bookmarked)
    if (!next.delete(activeId)) next.add(activeId)
    storeMarked([...next])
  }
  const ask = () => active && canEdit && model.run({ ...languages, segment: active, terms })

  const exported = { file, translation, segments }
  const save = async (textOf?: (segment: Segment) => string) => {
    try {
      await saveTranslatedFile(exported, textOf)
    } catch (error) {
      toast.error('The translated file could not be made', {
        description: (error as Error).message,
      })
    }
  }
  const saveTranslated: Command = {
    id: 'versalo.save',
    label: 'Translated file',
    icon: FileCheck2,
    shortcut: '⌃⇧S',
    available: editor.list.query.data !== undefined,
    run: () => save(),
  }
  useEditorKeys({
    confirmAndNext: () => confirm(true),
    confirm: () => confirm(false),
    next: editor.goToNext,
    previous: editor.goToPrev,
    toggleLock: () => active && canEdit && editor.toggleLock(active.id),
    copySource: () => active && canEdit && editor.copySource(active.id),
    translate: ask,
    search: () => search.current?.focus(),
    concordance: () => open('concordance'),
    save: () => void saveTranslated.run(),
    toggleBookmark,
    close() {
      if (warned) setWarned(undefined)
      else if (filter.search) setFilter({ ...filter, search: '' })
      else if (selected) setSelected(undefined)
    },
    applyMatch(number) {
      const match = matches[number - 1]
      if (match && applyMatch(match))
        toast.success(`Applied TM #${number} (${match.matchPercent}%)`)
    },
  })

  const more: Command[] = [
    {
      id: 'versalo.machine',
      label: 'Translate the rest by machine',
      icon: Sparkles,
      available:
        canEdit && isModelReady && run?.status !== 'running' && translation.untranslated > 0,
      run: () => startMachine(translation.id),
    },
    {
      id: 'versalo.fill',
      label: 'Fill from the memory',
      icon: Database,
      available: canEdit && translation.untranslated > 0,
      run: () => fillKnown(translation.id),
    },
    {
      id: 'versalo.propagate',
      label: 'Fill repetitions',
      icon: Repeat,
      available: canEdit && repetitions.size > 0,
      run() {
        const repeated = propagations(segments)
        if (repeated.length) editor.propagate(repeated)
        else toast.info('No repetition is left to fill')
      },
    },
    {
      id: 'versalo.select',
      label: selected ? 'End selecting' : 'Select segments',
      icon: SquareCheck,
      available: canEdit,
      run: () => setSelected(selected ? undefined : new Set()),
    },
    {
      id: 'versalo.analysis',
      label: 'Analysis',
      icon: ChartNoAxesColumn,
      run: () => setDialog('analysis'),
    },
    {
      id: 'versalo.pseudo',
      label: 'Try the layout with longer texts',
      icon: Languages,
      run: () => save(({ source_text }) => pseudoTranslate(source_text)),
    },
    { id: 'versalo.bookmark', label: 'Bookmark this segment', icon: Bookmark, run: toggleBookmark },
    {
      id: 'versalo.dense',
      label: isDense ? 'Comfortable rows' : 'Dense rows',
      icon: isDense ? Rows3 : Rows4,
      run: () => setDense(!isDense),
    },
    {
      id: 'versalo.keys',
      label: 'Keyboard shortcuts',
      icon: Keyboard,
      run: () => setDialog('keys'),
    },
  ]
  useCommands([saveTranslated, ...more])

  const { rows: allTranslations } = translations.useList(workspaceId)
  const { rows: allFiles } = files.useList(workspaceId)
  const tabs = allFiles.flatMap((each) => {
    const own = allTranslations.find(
      ({ file_id, language }) => file_id === each.id && language === target,
    )
    if (each.project_id !== project.id || !own) return []
    const { untranslated, draft, translated, confirmed, locked } = own
    const done = confirmed + locked
    return [
      {
        id: own.id,
        original_name: each.original_name,
        segment_count: untranslated + draft + translated + done,
        translated_count: translated + done,
        confirmed_count: done,
      },
    ]
  })
  const others = allTranslations.filter(({ file_id }) => file_id === file.id)

  return (
    <div className="flex h-full min-h-0 flex-col">
      <OwnTitle>{file.original_name}</OwnTitle>
      <FileTabs
        files={tabs}
        activeFileId={translation.id}
        onSelectFile={(id) => open(`editor/${id}`)}
      />
      <div className="flex shrink-0 flex-wrap items-center gap-1.5 border-b px-3 py-2">
        <IconButton
          icon={ArrowLeft}
          size="icon-sm"
          label={`Back to ${project.name}`}
          onClick={() => open(`projects/${project.id}`)}
        />
        {others.length > 1 ? (
          <Select
            size="sm"
            aria-label="Language"
            className="w-32"
            value={translation.id}
            onValueChange={(id) => open(`editor/${id}`)}
            options={others.map(({ id, language }) => ({
              value: id,
              label: getLanguageName(language),
            }))}
          />
        ) : (
          <span className="px-1 text-muted-foreground">{getLanguageName(target)}</span>
        )}
        <FilterBar filter={filter} onFilter={setFilter} searchRef={search} />
        {shown.length < segments.length && (
          <span className="text-muted-foreground text-xs tabular-nums">
            {figure(shown.length)} of {figure(segments.length)}
          </span>
        )}
        <span className="ml-auto flex items-center gap-1.5">
          <ViewerAvatarStack viewers={people} currentUserId={userId} size="sm" />
          <BookmarksMenu
            segments={segments}
            bookmarked={bookmarked}
            onGoTo={editor.goTo}
            onClearAll={() => storeMarked([])}
          />
          <CommandMenu label="More" commands={more} />
          <ExportMenu
            exported={exported}
            issues={issues}
            saveTranslated={saveTranslated}
            canEdit={canEdit}
            onReturn={() => setDialog('return')}
          />
          <IconButton
            icon={PanelRight}
            size="icon-sm"
            label={panel ? 'Hide the panel' : 'Show the panel'}
            aria-pressed={panel !== undefined}
            onClick={() => setPanel(panel ? undefined : 'help')}
          />
        </span>
      </div>
      <MachineRun run={run} canEdit={canEdit} />
      <Minimap
        segments={segments}
        activeId={activeId}
        bookmarked={bookmarked}
        onGoTo={editor.goTo}
      />
      <div className="flex min-h-0 flex-1 max-lg:flex-col">
        <div className="flex min-h-0 min-w-0 flex-1 flex-col">
          <QueryView
            query={editor.list.query}
            loading={<LoadingSegments />}
            failure="Failed to load segments"
            isEmpty={() => false}
          >
            {() =>
              shown.length === 0 ? (
                <div className="p-6">
                  <EmptyHint
                    icon={CheckCheck}
                    title="No segment is left"
                    hint="None fits what you look for."
                  />
                </div>
              ) : (
                <>
                  <ColumnHeads source={source} target={target} split={split} onSplit={setSplit} />
                  <SegmentGrid
                    segments={shown}
                    activeId={activeId}
                    rowHeight={isDense ? 34 : 48}
                    fontSize={settings.editor_font_size}
                  >
                    {(segment) => {
                      const own = bySegment.get(segment.id)
                      const isActive = segment.id === activeId
                      return (
                        <SegmentRow
                          segment={segment}
                          isActive={isActive}
                          source={source}
                          target={target}
                          find={filter.search}
                          isDense={isDense}
                          canEdit={canEdit}
                          split={split}
                          marks={{
                            repetition: repetitions.get(segment.id),
                            commentCount: commentCounts.get(segment.id) ?? 0,
                            qaIssueCount: own?.length ?? 0,
                            qaHasError: own?.some(({ severity }) => severity === 'error') ?? false,
                            isBookmarked: bookmarked.has(segment.id),
                            peer: peers.get(segment.id),
                          }}
                          selection={
                            selected && {
                              isSelected: selected.has(segment.id),
                              onToggle() {
                                const next = new Set(selected)
                                if (!next.delete(segment.id)) next.add(segment.id)
                                setSelected(next)
                              },
                            }
                          }
                          onActivate={() => editor.goTo(segment)}
                          onStatusChange={(status) => editor.setStatus([segment.id], status)}
                        >
                          {isActive && (
                            <TargetField
                              key={`${segment.id} ${editor.writes}`}
                              segment={segment}
                              language={target}
                              editor={editor}
                              disabled={!canEdit || segment.status === 'locked'}
                              expand={expandShortcodes}
                              maxRatio={preferences.maxRatio}
                              matches={matches.map(({ entry, matchPercent }) => ({
                                target_text: entry.target_text,
                                score: matchPercent,
                              }))}
                              terms={terms
                                .filter(({ term }) => !term.is_forbidden)
                                .map(({ term }) => ({
                                  source: term.source_term,
                                  target: term.target_term,
                                }))}
                            />
                          )}
                        </SegmentRow>
                      )
                    }}
                  </SegmentGrid>
                </>
              )
            }
          </QueryView>
          {warned && (
            <ConfirmWarning
              issues={warned.issues}
              segmentNumber={warned.segment.segment_number}
              onConfirmAnyway={() => confirm(warned.goesOn, true)}
              onDismiss={() => setWarned(undefined)}
            />
          )}
          {selected && (
            <SelectionBar
              count={selected.size}
              unit={['segment', 'segments']}
              onClear={() => setSelected(undefined)}
              commands={[
                {
                  id: 'versalo.select.all',
                  label: 'All shown',
                  run: () => setSelected(new Set(shown.map(({ id }) => id))),
                },
                ...(
                  [
                    ['confirmed', 'Confirm', Check],
                    ['locked', 'Lock', Lock],
                    ['translated', 'Open again', Repeat],
                  ] as const
                ).map(([status, label, icon]) => ({
                  id: `versalo.select.${status}`,
                  label,
                  icon,
                  available: selected.size > 0,
                  run: () => {
                    const chosen = [...selected].filter(
                      (id) => status !== 'confirmed' || segmentIn(segments, id)?.target_text,
                    )
                    editor.setStatus(chosen, status)
                    setSelected(undefined)
                  },
                })),
              ]}
            />
          )}
        </div>
        {panel && active && (
          <SidePanel
            tab={panel}
            onTab={setPanel}
            onClose={() => setPanel(undefined)}
            active={active}
            editor={editor}
            matches={matches}
            terms={terms}
            issues={bySegment.get(active.id) ?? []}
            slowRules={slow}
            model={model}
            onAsk={ask}
            onApplyMatch={applyMatch}
            canEdit={canEdit}
            isAdmin={isAdmin}
            userId={userId}
          />
        )}
      </div>
      {dialog === 'return' && (
        <ReturnedFileDialog
          translation={translation}
          segments={segments}
          onClose={() => setDialog(undefined)}
          onApply={(changed) => editor.list.change({ changed }, { givesWay: true })}
        />
      )}
      {dialog === 'analysis' && (
        <AnalysisDialog
          translation={translation}
          segments={segments}
          onClose={() => setDialog(undefined)}
          onGoTo={editor.goToId}
        />
      )}
      {dialog === 'keys' && <ShortcutsDialog onClose={() => setDialog(undefined)} />}
    </div>
  )
}
