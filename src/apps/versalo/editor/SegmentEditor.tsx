/*
 * Puts the whole translation editor together: it loads the helpers for one translation, joins them
 * and hands their results to the grid, the side panel, the dialogs, the menus and the keys. Most
 * state lives in hooks, and useEditor holds the segments, the active one and what is being typed.
 * The active segment's source text drives the matches and terms, and these feed the target field,
 * the panel and the confirming. Changes go back through the editor or its list. Buttons, commands
 * and keys share the same few functions, so a rule changed there holds for them together.
 */
import {
  ArrowLeft,
  Bookmark,
  CheckCheck,
  Keyboard,
  PanelRight,
  Replace,
  Rows3,
  Rows4,
  SquareCheck,
} from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { ViewerAvatarStack } from '#core/talk/ViewerAvatarStack.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { compareTags } from '#lib/localisation/tags.ts'
import { readNumber } from '#lib/read.ts'
import { ReturnedFileDialog } from '../exchange/ReturnedFileDialog.tsx'
import { repairFuzzyMatch, type TmMatch } from '../memory/matches.ts'
import { countUse, useMatches } from '../memory/useMatches.ts'
import { repetitionMap } from '../parts/repetitions.ts'
import { useVersalo } from '../parts/useVersalo.ts'
import { useFileIssues } from '../qa/useFileIssues.ts'
import { reviewSegment, useCommentCounts } from '../records/comments.ts'
import type { SourceFile, Translation } from '../records/files.ts'
import { useMachineRun } from '../records/machineRuns.ts'
import type { Project } from '../records/projects.ts'
import { patternRules, useQaRules } from '../records/qaRules.ts'
import { useUserSettings } from '../settings/userSettings.ts'
import { useTermFinder, useTermsIn } from '../terms/useTerms.ts'
import { AnalysisDialog } from './AnalysisDialog.tsx'
import { BookmarksMenu } from './BookmarksMenu.tsx'
import { ColumnHeads } from './ColumnHeads.tsx'
import { ConfirmWarning } from './ConfirmWarning.tsx'
import { ExportMenu } from './ExportMenu.tsx'
import { FilterBar } from './FilterBar.tsx'
import { fileCommands, saveCommand } from './fileCommands.ts'
import { LanguageSwitch } from './LanguageSwitch.tsx'
import { LoadingSegments } from './LoadingSegments.tsx'
import { MachineRun } from './MachineRun.tsx'
import { Minimap } from './Minimap.tsx'
import { askForTranslation } from './ModelProposal.tsx'
import { ProjectTabs } from './ProjectTabs.tsx'
import { PropagationBar } from './PropagationBar.tsx'
import { ReplaceDialog } from './ReplaceDialog.tsx'
import { SegmentGrid } from './SegmentGrid.tsx'
import { SegmentRow } from './SegmentRow.tsx'
import { SegmentSelection } from './SegmentSelection.tsx'
import { ShortcutsDialog } from './ShortcutsDialog.tsx'
import { SidePanel, type SideTab } from './SidePanel.tsx'
import { useSnippets } from './snippets.ts'
import { TargetField } from './TargetField.tsx'
import { useBookmarks } from './useBookmarks.ts'
import { useConfirming } from './useConfirming.ts'
import { useEditor } from './useEditor.ts'
import { useEditorKeys } from './useEditorKeys.ts'
import { usePeers } from './usePeers.ts'
import { useSegmentFilter } from './useSegmentFilter.ts'

interface SegmentEditorProps {
  project: Project
  file: SourceFile
  translation: Translation
  /** Where it begins. */
  segmentId?: string
}

/**
 * Keeps a stored column split between 0.6 and 1.4, whatever was saved: 3 becomes 1.4 and 0.2
 * becomes 0.6.
 */
const readSplit = (stored: unknown) => Math.min(1.4, Math.max(0.6, readNumber(stored, 1)))

/** Where a file is translated: its segments, and beside them all that helps with the one in front. */
export function SegmentEditor({ project, file, translation, segmentId }: SegmentEditorProps) {
  const { open } = useFrame()
  const { figure } = useNotation()
  const { workspaceId = '', userId, canEdit, isAdmin } = useVersalo()
  const { settings } = useUserSettings()
  const { preferences } = settings
  const source = file.source_language
  const target = translation.language
  // Memoised because several hooks below take this object. Built anew on every render, it would
  // look like a change of languages each time.
  const languages = useMemo(() => ({ workspaceId, source, target }), [workspaceId, source, target])

  const [isDense, setDense] = useStoredValue('versalo-dense', (stored) => stored === true)
  const [split, setSplit] = useStoredValue('versalo-split', readSplit)
  // Undefined means that nobody is selecting; an empty set means that selecting has begun with
  // nothing chosen yet. The selection bar depends on this, so do not test the size instead.
  const [selected, setSelected] = useState<ReadonlySet<string>>()
  const [panel, setPanel] = useState<SideTab | undefined>('help')
  // One value for four dialogs, so two of them cannot be open at once.
  const [dialog, setDialog] = useState<'return' | 'keys' | 'analysis' | 'replace'>()
  const search = useRef<HTMLInputElement>(null)

  const { bookmarked, toggleBookmark, clearBookmarks } = useBookmarks(translation.id)
  const commentCounts = useCommentCounts(translation.id)
  // The order of these hooks matters. Bookmarks and comment counts feed the filter, its isShown
  // feeds the editor, and the editor's segments feed the check for issues. That check in turn
  // feeds the filter, which is why its results are handed back later through useIssues.
  const { filter, setFilter, isShown, useIssues } = useSegmentFilter(bookmarked, commentCounts)
  const editor = useEditor({
    translationId: translation.id,
    segmentId,
    canEdit,
    propagates: settings.auto_propagate,
    isShown,
  })
  // segments is the whole file, shown what the filter leaves. The grid and the replace dialog get
  // shown; the minimap, the bookmarks and the propagation get the whole. Rows are compared with
  // active by identity, so active has to be the same object as in shown, not a copy of it.
  const { segments, active, shown } = editor

  const { rules, profile } = useQaRules(workspaceId)
  const { rows: patterns } = patternRules.useList(workspaceId)
  const termsIn = useTermFinder(languages)
  const checked = useFileIssues({ segments, rules, profile, patterns, termsIn, source, target })
  const { bySegment } = checked
  // Closes the circle begun above: the filter existed before the issues did, and gets them here
  // together with whether the check is done.
  useIssues(bySegment, checked.isDone)
  // The same issues without their segments, as the export menu takes them in one flat list.
  const issues = useMemo(() => [...bySegment.values()].flat(), [bySegment])
  // Sources stay as they are, and there may be fifty thousand.
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  const repetitions = useMemo(() => repetitionMap(segments), [segments.length])

  // Hooks must run on every render, so without an active segment they still get a string here.
  const text = active?.source_text ?? ''
  // The order of matches carries meaning: the active row shows the first one, and the keys pick
  // them by their place in this list.
  const { matches } = useMatches(languages, text, project.id, preferences.leastMatch)
  const terms = useTermsIn(languages, text)
  // There is one call for the whole editor, not one per segment. Its result may therefore belong
  // to a segment left behind, which ModelProposal finds out by the id.
  const model = useAiCall(askForTranslation)
  const isModelReady = useAiReady()
  // While this run has the status running, the file commands are told that the model cannot be
  // asked.
  const run = useMachineRun(translation.id)
  const { expandShortcodes } = useSnippets()
  const { people, peers } = usePeers(translation.id, userId, active?.id)
  const { warning, confirm, confirmAnyway, dismiss } = useConfirming({
    editor,
    rules,
    terms,
    languages,
    isChecked: preferences.checksOnConfirm,
  })

  // Puts a match into the active segment and says whether that worked. The second argument
  // replaces the stored translation, as for a repaired match. The percentage stays that of the
  // match, even if the text was repaired.
  const applyMatch = ({ entry, matchPercent }: TmMatch, own = entry.target_text) => {
    if (!active || !canEdit) return false
    // Nothing short of a full match counts as translated: 100 gives translated, 99 gives draft.
    const status = matchPercent === 100 ? 'translated' : 'draft'
    const isPut = editor.put(active.id, own, { match_percent: matchPercent, status })
    // A use is counted when the text was really put in, and nobody waits for the count.
    if (isPut) void countUse(entry.id)
    return isPut
  }
  // Used by the panel's button and by the key. Without an active segment or the right to edit,
  // nothing is sent.
  const ask = () => active && canEdit && model.run({ ...languages, segment: active, terms })

  const exported = {
    file,
    translation,
    // A getter, so that the text is taken when an export reads it and not when this was rendered.
    // Spreading or copying the object would read it at once and lose that.
    get segments() {
      return editor.asTyped()
    },
  }
  // The second argument tells whether the segments have arrived. Until then there is no data to
  // save from.
  const saveTranslated = saveCommand(exported, editor.list.query.data !== undefined)
  const commands: Command[] = [
    ...fileCommands({
      exported,
      editor,
      canEdit,
      canAskModel: isModelReady && run?.status !== 'running',
      onAnalyse: () => setDialog('analysis'),
    }),
    {
      id: 'versalo.select',
      label: selected ? 'End selecting' : 'Select segments',
      icon: SquareCheck,
      available: canEdit,
      // Ending drops the whole selection; starting opens an empty one.
      run: () => setSelected(selected ? undefined : new Set()),
    },
    {
      id: 'versalo.replace',
      label: 'Replace in translations',
      icon: Replace,
      available: canEdit && editor.list.query.data !== undefined,
      // Waits for the segments as well as for the right to edit, since the dialog works on the
      // loaded list.
      run: () => setDialog('replace'),
    },
    {
      id: 'versalo.bookmark',
      label: 'Bookmark this segment',
      icon: Bookmark,
      run: () => active && toggleBookmark(active.id),
    },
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
  // The save command is registered here but left out of commands, which also fills the "More"
  // menu. It has its place in the export menu, which gets it separately.
  useCommands([saveTranslated, ...commands])
  useEditorKeys({
    confirmAndNext: () => canEdit && confirm(true),
    confirm: () => canEdit && confirm(false),
    confirmAnyway: () => canEdit && confirmAnyway(),
    async approve() {
      if (!active?.target_text || !canEdit) return
      // A verdict is about the stored text. If "Haus" is stored and the field already says
      // "Häuser", approving now would judge words that are no longer on screen, so it stops with a
      // message.
      const own = editor.typed.current
      if (own && own.text !== active.target_text)
        return toast.info('It is being stored. Try again in a moment.')
      // Awaited before moving on: if the review fails, the editor stays at this segment.
      await reviewSegment(active.id, active.target_text, 'approved', '')
      editor.goToNext()
    },
    insertTag() {
      // Read from the field itself, so that tags typed a moment ago are not taken for missing.
      const own = editor.field.current?.value ?? ''
      // Takes the first missing tag. Pressing again looks anew, so several missing tags can be put
      // in one after the other.
      const [tag] = active ? compareTags(active.source_text, own).missingTags : []
      if (tag) editor.insert(tag)
    },
    next: editor.goToNext,
    previous: editor.goToPrev,
    toggleLock: () => active && canEdit && editor.toggleLock(active.id),
    copySource: () => active && canEdit && editor.copySource(active.id),
    translate: ask,
    search: () => search.current?.focus(),
    concordance: () => {
      // What is marked in the field comes first, then what is marked elsewhere on the page. It is
      // trimmed, cut to 200 characters and encoded: "cost & tax" opens
      // concordance?term=cost%20%26%20tax. With nothing marked, the concordance opens without a
      // term.
      const own = editor.field.current
      const chosen = own?.value.slice(own.selectionStart, own.selectionEnd)
      const term = (chosen || String(getSelection() ?? '')).trim().slice(0, 200)
      open(term ? `concordance?term=${encodeURIComponent(term)}` : 'concordance')
    },
    save: () => void saveTranslated.run(),
    toggleBookmark: () => active && toggleBookmark(active.id),
    // Undoes one thing per press, in this order: the warning, the search, the selection. With a
    // warning and a search both there, the first press leaves the search alone.
    close() {
      if (warning) dismiss()
      else if (filter.search) setFilter({ ...filter, search: '' })
      else if (selected) setSelected(undefined)
    },
    applyMatch(number, isRepaired) {
      // Keys count from 1 and the list from 0, so key 1 takes matches[0]. A number beyond the list
      // does nothing.
      const match = matches[number - 1]
      if (!match) return
      const { source_text, target_text } = match.entry
      const own = isRepaired
        ? repairFuzzyMatch(text, source_text, target_text)?.repairedText
        : target_text
      // Without a repaired text nothing is applied, rather than the unrepaired one. The message
      // appears after applyMatch has returned true, so it does not claim a change that was
      // refused.
      if (own === undefined || !applyMatch(match, own)) return
      toast.success(`Applied TM #${number} (${match.matchPercent}%)`)
    },
  })

  // The target field's key joins the segment's id with editor.writes, so a change of either mounts
  // a new field and drops the old one's inner state. Keep both parts if the key is touched.
  return (
    <div className="flex h-full min-h-0 flex-col">
      <OwnTitle>{file.original_name}</OwnTitle>
      <ProjectTabs translation={translation} />
      <div className="flex shrink-0 flex-wrap items-center gap-1.5 border-b px-3 py-2">
        <IconButton
          icon={ArrowLeft}
          size="icon-sm"
          label={`Back to ${project.name}`}
          onClick={() => open(`projects/${project.id}`)}
        />
        <LanguageSwitch translation={translation} />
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
            onClearAll={clearBookmarks}
          />
          <CommandMenu label="More" commands={commands} />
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
        activeId={active?.id}
        bookmarked={bookmarked}
        onGoTo={editor.goTo}
      />
      <div className="flex min-h-0 flex-1 max-lg:flex-col">
        <div className="flex min-h-0 min-w-0 flex-1 flex-col">
          <QueryView
            query={editor.list.query}
            loading={<LoadingSegments />}
            failure="Failed to load segments"
            empty={<NothingLeft />}
            isEmpty={() => shown.length === 0}
          >
            {() => (
              <>
                <ColumnHeads source={source} target={target} split={split} onSplit={setSplit} />
                <SegmentGrid
                  segments={shown}
                  activeId={active?.id}
                  rowHeight={isDense ? 34 : 48}
                  fontSize={settings.editor_font_size}
                >
                  {(segment) => (
                    <SegmentRow
                      segment={segment}
                      isActive={segment === active}
                      source={source}
                      target={target}
                      find={filter.search}
                      isDense={isDense}
                      canEdit={canEdit}
                      split={split}
                      marks={{
                        repetition: repetitions.get(segment.id),
                        commentCount: commentCounts.get(segment.id) ?? 0,
                        issues: bySegment.get(segment.id) ?? [],
                        isBookmarked: bookmarked.has(segment.id),
                        peer: peers.get(segment.id),
                        match: segment === active ? matches[0] : undefined,
                      }}
                      selected={selected}
                      onSelect={setSelected}
                      onActivate={() => editor.goTo(segment)}
                      onStatusChange={(status) => editor.setStatus([segment.id], status)}
                    >
                      {segment === active && (
                        <TargetField
                          key={`${segment.id} ${editor.writes}`}
                          segment={segment}
                          language={target}
                          editor={editor}
                          disabled={!canEdit || segment.status === 'locked'}
                          expand={expandShortcodes}
                          maxRatio={preferences.maxRatio}
                          matches={matches}
                          terms={terms}
                        />
                      )}
                    </SegmentRow>
                  )}
                </SegmentGrid>
              </>
            )}
          </QueryView>
          {canEdit && <PropagationBar segments={segments} onPropagate={editor.propagate} />}
          {warning && (
            <ConfirmWarning
              issues={warning.issues}
              segmentNumber={warning.segment.segment_number}
              onConfirmAnyway={confirmAnyway}
              onDismiss={dismiss}
            />
          )}
          {selected && (
            <SegmentSelection
              editor={editor}
              selected={selected}
              onSelect={setSelected}
              issues={bySegment}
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
            slowRules={checked.slow}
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
          onPropagate={canEdit ? editor.propagate : undefined}
        />
      )}
      {dialog === 'replace' && (
        <ReplaceDialog
          segments={shown}
          sought={filter.search}
          onClose={() => setDialog(undefined)}
          onReplace={(changed) => editor.list.change({ changed }, { givesWay: true })}
        />
      )}
      {dialog === 'keys' && <ShortcutsDialog onClose={() => setDialog(undefined)} />}
    </div>
  )
}

/**
 * Stands in for the grid whenever shown is empty. It may be declared below its use, since it is
 * looked up when the editor renders and not when the module loads.
 */
const NothingLeft = () => (
  <div className="p-6">
    <EmptyHint icon={CheckCheck} title="No segment is left" hint="None fits what you look for." />
  </div>
)
