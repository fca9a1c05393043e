/*
 * Puts the composer together: the sections in the middle, a header with commands, one panel at the
 * side and the dialogs. useComposer holds the text and whether it is saved; the section list, the
 * panel and the dialogs all work on that one state. Entering or leaving a section is announced to
 * colleagues and recorded, and what comes back from presence shows who is where. Documents are
 * generated from what is saved, so those commands save first. Most other state here only says
 * which panel, dialog or notice is visible.
 */
import {
  BookmarkPlus,
  ChevronLeft,
  FileOutput,
  ListPlus,
  PanelRight,
  Pencil,
  Plus,
  Save,
  Undo2,
} from 'lucide-react'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { offerUndo, useUndoKey } from '#core/live/offerUndo.ts'
import { usePresence } from '#core/talk/presence.ts'
import { ViewerAvatarStack } from '#core/talk/ViewerAvatarStack.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { newTemplateSection, type TemplateSection } from '#lib/templates/sections.ts'
import { GenerateDialog } from '../generate/GenerateDialog.tsx'
import { TemplateDialog } from '../library/TemplateDialog.tsx'
import { TemplateBadges } from '../parts/TemplateBadges.tsx'
import { templateComments } from '../records/comments.ts'
import { recordSession } from '../records/sessions.ts'
import type { Template, TemplateText } from '../records/templates.ts'
import { useVariableRegistry } from '../records/variables.ts'
import { RunDialog } from '../runs/RunDialog.tsx'
import { ComposerPanel, type PanelKey, panelKeys } from './ComposerPanel.tsx'
import { SectionDraftDialog } from './SectionDraftDialog.tsx'
import { TemplateSectionList } from './TemplateSectionList.tsx'
import { useComposer } from './useComposer.ts'
import { VersionDialog } from './VersionDialog.tsx'

interface WritingProps {
  template: Template
  stored: TemplateText
  userId: string
  panel: string
  onBack: () => void
  onOpen: (templateId: string) => void
}

/**
 * Kept outside the component, so usePresence gets the same object on each render.
 */
const nowhere: { section: string | null } = { section: null }
/**
 * One value for all four, so no two of these dialogs can be open together. The draft dialog has
 * its own state, since it needs to know its section.
 */
type Open = 'version' | 'details' | 'generate' | 'run'

/** The composer: a template in sections, and beside it whatever belongs to it. */
export function Writing({ template, stored, userId, panel, onBack, onOpen }: WritingProps) {
  const hasAi = useAiReady()
  // The whole object goes to the panel as well; the parts taken out below are for this component's
  // own use.
  const text = useComposer(template.id, stored, userId)
  const { sections, setSections, isDirty, isSaving, save } = text
  const registry = useVariableRegistry(template.id, template.workspace_id ?? undefined)
  const comments = templateComments.useComments(template.id)
  const { people, update } = usePresence('patternly-presence-', template.id, nowhere)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each visit, whatever changes meanwhile.
  useEffect(() => {
    // The cleanup runs when the composer goes away, so a visit is framed by one "joined" and one
    // "left". With the template itself as dependency, each reload of its row would look like
    // leaving and coming back.
    recordSession(template, { event_type: 'joined' })
    return () => recordSession(template, { event_type: 'left' })
  }, [template.id])
  const enterSection = useCallback(
    (section: string | null) => {
      // A section id counts as entering and null as leaving: 's1' is recorded as section_lock,
      // null as section_unlock. Presence is told first, so colleagues see the move whatever
      // becomes of the record.
      update({ section })
      recordSession(template, {
        event_type: section ? 'section_lock' : 'section_unlock',
        section_id: section,
      })
    },
    [update, template],
  )
  // Read once, when the composer is mounted: a later change of the address doesn't switch the
  // panel. A key that isn't known counts as none. The width is the one below which ComposerPanel
  // is laid over the text instead of beside it.
  const [shown, setShown] = useState<PanelKey | undefined>(
    () =>
      panelKeys.find((key) => key === panel) ??
      // Where it would lie over the text, it waits to be called.
      (matchMedia('(min-width: 64rem)').matches ? 'clauses' : undefined),
  )
  const [aboutSection, setAboutSection] = useState<string>()
  // The section as it was when its draft was asked for. The result is put in by id, so the section
  // may have been edited or moved in the meantime.
  const [drafted, setDrafted] = useState<TemplateSection>()
  const [open, setOpen] = useState<Open>()
  // Starts out true when an unsaved draft was found on opening.
  const [isTold, setTold] = useState(text.hasDraft)
  const close = () => setOpen(undefined)
  // Sets state during rendering, which React allows for a component's own state and answers with
  // another render at once. The check on isTold keeps it from looping. It takes the notice away as
  // soon as the text is saved or discarded.
  if (isTold && !isDirty) setTold(false)

  // Where the user is according to presence, to be held against where the others are.
  const own = people.find((person) => person.userId === userId)?.section
  // Colleagues in the user's own section. With the user in 's1', one in 's1' is named and one in
  // 's2' isn't. The check for a section keeps those who are in none from matching a user who is in
  // none either. The user's other tabs don't count, as they share the id.
  const besides = people
    .filter(({ userId: id, section }) => id !== userId && section && section === own)
    .map(({ displayName }) => displayName)
  // Colleagues in no section end up under the key null, which no card looks up.
  const sectionLocks = useMemo(
    () =>
      Map.groupBy(
        people.filter((person) => person.userId !== userId),
        ({ section }) => section,
      ),
    [people, userId],
  )
  // The quote of a comment serves as the id of its section here, and the cards look up their count
  // by it. Of three comments on 's1' with one resolved, two are counted. A section without open
  // comments has no entry, and the list reads that as 0.
  const commentCounts = useMemo(() => {
    const open = comments.topLevel.filter(({ quote, isResolved }) => quote && !isResolved)
    return new Map(
      [...Map.groupBy(open, ({ quote = '' }) => quote)].map(([id, list]) => [id, list.length]),
    )
  }, [comments.topLevel])

  // Adds at the end. The default is for the button, which must call it without arguments: handed
  // over as the click handler itself, it would take the event for a section.
  const addSection = (section = newTemplateSection()) => setSections([...sections, section])
  /** What it says stands in no version yet, maybe, so it can be had back. */
  const removeSection = (section: TemplateSection) => {
    // The place is noted before the section goes, so undo can put it back there. It is looked up
    // by identity, so the section must be an object of the current list.
    const at = sections.indexOf(section)
    setSections(sections.filter((each) => each !== section))
    // A section with neither title nor text is gone without an offer to undo, as there is nothing
    // to lose.
    if (section.title || section.content.length > 0) {
      // Works on the list as it is when undo is pressed, so edits made since the removal survive.
      // If the second of four was removed, it comes back at index 1; if the list has become
      // shorter than that, toSpliced puts it at the end.
      offerUndo('Section removed', () =>
        setSections((now) =>
          // An older version may have brought it back already.
          now.some(({ id }) => id === section.id) ? now : now.toSpliced(at, 0, section),
        ),
      )
    }
  }
  /** Documents are made of what is saved, for everybody alike. */
  const afterSaving = (next: Open) => async () => {
    // Gives back a handler, so that it can be passed straight to a button or a command. If saving
    // fails, the dialog doesn't open, and nothing is generated from an older text.
    if (isDirty) await save()
    setOpen(next)
  }
  // Stands apart from the other commands because it has its own button in the header. It is
  // registered together with them below, which gives it its shortcut, but it isn't repeated in the
  // menu.
  const store: Command = {
    id: 'template.save',
    label: 'Save',
    icon: Save,
    shortcut: '⌘S',
    // Also while it seems saved: the last letters are noticed a moment after they were typed.
    available: !isSaving,
    run: async () => {
      // Recorded only after saving has succeeded.
      await save()
      recordSession(template, { event_type: 'save' })
    },
  }
  const commands: Command[] = [
    {
      id: 'template.version',
      label: 'Save version…',
      icon: BookmarkPlus,
      // Opens without saving, unlike the commands that generate: VersionDialog is handed the save
      // function and calls it on submit, so closing the dialog stores nothing.
      run: () => setOpen('version'),
    },
    { id: 'template.details', label: 'Details', icon: Pencil, run: () => setOpen('details') },
    {
      id: 'template.list',
      label: 'Generate from a list…',
      icon: ListPlus,
      run: afterSaving('run'),
    },
    {
      id: 'template.discard',
      label: 'Discard my changes',
      icon: Undo2,
      available: isDirty,
      destructive: true,
      run: async () => {
        const isSure = await confirm({
          title: 'Discard what you typed since you last saved?',
          confirmLabel: 'Discard',
          destructive: true,
        })
        // Nothing is thrown away unless the question was answered with yes.
        if (isSure) text.discard()
      },
    },
  ]
  useCommands([store, ...commands])
  useUndoKey()

  return (
    <div className="flex h-full min-h-0 flex-col">
      <header className="flex shrink-0 flex-wrap items-center gap-x-2 gap-y-1 border-b px-4 py-2">
        <IconButton icon={ChevronLeft} size="icon-sm" label="Back" onClick={onBack} />
        <div className="min-w-0 flex-1 basis-52">
          <h2 dir="auto" className="truncate font-semibold text-base" title={template.title}>
            {template.title}
          </h2>
          <p className="truncate text-muted-foreground text-xs">
            v{template.version}
            {isDirty ? ' · Not saved' : ' · Saved'}
            {text.isBehind && ' · A colleague has saved; it comes in when you do'}
          </p>
        </div>
        <TemplateBadges template={template} />
        <ViewerAvatarStack viewers={people} currentUserId={userId} size="sm" />
        <CommandButton command={store} size="sm" variant={isDirty ? 'default' : 'outline'} />
        <Button size="sm" variant="outline" onClick={afterSaving('generate')}>
          <FileOutput aria-hidden /> Generate
        </Button>
        <CommandMenu commands={commands} label="More" />
        {!shown && (
          <IconButton
            icon={PanelRight}
            size="icon-sm"
            label="Show the panel"
            onClick={() => setShown('clauses')}
          />
        )}
      </header>
      <div className="flex min-h-0 flex-1">
        <div className="min-w-0 flex-1 overflow-y-auto px-6 py-5 max-sm:px-3">
          <div className="mx-auto flex max-w-3xl flex-col gap-3">
            {isTold && (
              <Notice
                title="What you typed last time is still here, and not saved"
                actions={
                  <Button size="sm" variant="outline" onClick={() => setTold(false)}>
                    Go on
                  </Button>
                }
              />
            )}
            {/* Whoever closed it hears of it again when somebody comes or goes. */}
            <ConflictNotice key={besides.length} names={besides} />
            <TemplateSectionList
              sections={sections}
              onChange={setSections}
              onRemove={removeSection}
              registry={registry}
              sectionLocks={sectionLocks}
              commentCounts={commentCounts}
              onFocusSection={enterSection}
              onEditSection={(section_id) =>
                recordSession(template, { event_type: 'section_edit', section_id })
              }
              onOpenSectionComments={(id) => {
                // The panel needs both: the section it is about, and to be shown at all, as it may
                // be closed or on another tab.
                setAboutSection(id)
                setShown('comments')
              }}
              onDraftSection={hasAi ? setDrafted : undefined}
            />
            <Button variant="outline" className="self-start" onClick={() => addSection()}>
              <Plus aria-hidden /> Section
            </Button>
          </div>
        </div>
        {shown && (
          <ComposerPanel
            shown={shown}
            onShow={setShown}
            template={template}
            text={text}
            registry={registry}
            comments={comments}
            aboutSection={aboutSection}
            onAboutSection={setAboutSection}
            onAddSection={addSection}
            onOpen={onOpen}
          />
        )}
      </div>
      {open === 'version' && (
        <VersionDialog template={template} save={isDirty ? save : undefined} onClose={close} />
      )}
      {open === 'details' && (
        <TemplateDialog
          workspaceId={template.workspace_id ?? ''}
          template={template}
          onClose={close}
        />
      )}
      {open === 'generate' && <GenerateDialog template={template} onClose={close} />}
      {open === 'run' && <RunDialog template={template} onClose={close} />}
      {drafted && (
        <SectionDraftDialog
          template={template}
          section={drafted}
          sections={sections}
          onDrafted={(content) =>
            setSections(
              sections.map((section) =>
                section.id === drafted.id ? { ...section, content } : section,
              ),
            )
          }
          onClose={() => setDrafted(undefined)}
        />
      )}
    </div>
  )
}

/**
 * Warns of colleagues in the same section. Closing is kept in its own state, which the parent
 * resets by keying it with the number of names: closed at one name, it is back when a second
 * person enters.
 */
function ConflictNotice({ names }: { names: readonly string[] }) {
  const [isClosed, setClosed] = useState(false)
  // Comes after the hook, since hooks must run in every render, also when there is nobody to name.
  if (names.length === 0 || isClosed) return null
  return (
    <Notice
      tone="warning"
      title="Two people in one section"
      actions={
        <Button size="sm" variant="ghost" onClick={() => setClosed(true)}>
          Close
        </Button>
      }
    >
      {names.join(', ')} {names.length === 1 ? 'is' : 'are'} editing this section right now. What
      you both write is merged when you save.
    </Notice>
  )
}
