/*
 * Shows a single project with its overall progress, its files, a place to drop new ones and its
 * history. The project is looked up by id among the rows of the workspace, and files and
 * translations are likewise loaded for the workspace and narrowed down to the project. Each file
 * then gets a card with only its own translations, from which the editor opens. Dropped files are
 * held in state and handed to the import dialog, and the header's buttons and menu share their
 * command objects with the command registry.
 */
import {
  ArrowLeft,
  CircleMinus,
  Download,
  FileDown,
  FileText,
  FileUp,
  FolderX,
  Plus,
  Trash2,
} from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { saveStoredFile } from '#core/files/saveStoredFile.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { History } from '#core/history/History.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { PageHeader, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import type { Day } from '#lib/day.ts'
import { formatFileSize } from '#lib/fileSize.ts'
import { getLanguageName } from '#lib/localisation/languages.ts'
import { sourceFileTypes } from '#lib/localisation/readSource.ts'
import { sum } from '#lib/number.ts'
import { saveTranslatedFiles } from '../exchange/exports.ts'
import { ImportDialog } from '../exchange/ImportDialog.tsx'
import { addLanguages } from '../exchange/importFile.ts'
import { LanguageName } from '../parts/LanguageName.tsx'
import { StatusBar, StatusLegend } from '../parts/ProgressParts.tsx'
import { useVersalo } from '../parts/useVersalo.ts'
import {
  files,
  progressOf,
  removeFile,
  removeLanguage,
  type SourceFile,
  type Translation,
  translations,
  useReturned,
} from '../records/files.ts'
import { type Project, projectStatuses, projects } from '../records/projects.ts'
import { ProjectDialog } from './ProjectDialog.tsx'
import { projectCommands } from './projectCommands.ts'

/** One job: its files, and how far each is in every language. */
export function ProjectPage({ id }: { id: string }) {
  const { open } = useFrame()
  const { workspaceId } = useVersalo()
  const { query } = projects.useList(workspaceId)
  return (
    <QueryView query={query} failure="Failed to load projects" isEmpty={() => false}>
      {(rows) => {
        // The lookup runs over the loaded workspace rows, so an id that isn't among them ends in
        // the empty state below. Answering `isEmpty` with false keeps that message in charge even
        // when the workspace has no projects at all.
        const project = rows.find((each) => each.id === id)
        return project ? (
          <ProjectFiles project={project} />
        ) : (
          <EmptyState
            icon={FolderX}
            title="Project not found"
            description="The project may have been deleted."
            actionLabel="Go Back"
            onAction={() => open('projects')}
            className="m-auto"
          />
        )
      }}
    </QueryView>
  )
}

/**
 * Keys are the event names that the history of a project may contain, and the values are phrased
 * to follow the name of whoever did it.
 */
const words = {
  file_added: 'added a file',
  file_replaced: 'brought a newer version of a file',
  language_added: 'added a language to a file',
  language_removed: 'removed a language from a file',
}
/**
 * Only status values are turned into their label; undefined for any other field leaves the wording
 * to History. The `?.` matters because old entries are looked up by plain string, and one without
 * a match must not break the list.
 */
const writeValue = (field: string, value: unknown) =>
  field === 'status' ? projectStatuses[String(value)]?.label : undefined

/**
 * Owns the data and dialogs of the page once the project is known. The cards below get their
 * slices as props, so the lists are filtered here and not loaded again per file.
 */
function ProjectFiles({ project }: { project: Project }) {
  const { open } = useFrame()
  const { day, figure } = useNotation()
  const { workspaceId, canEdit } = useVersalo()
  const fileList = files.useList(workspaceId)
  const { rows: allTranslations } = translations.useList(workspaceId)
  const [isEditing, setEditing] = useState(false)
  // Doubles as the switch for the import dialog: undefined means closed, and closing the dialog
  // sets it back, which also lets go of the files.
  const [dropped, setDropped] = useState<File[]>()
  // Points at the wrapper around the drop area, which exists only for those who can edit. The
  // command for adding files reaches the area's button through it.
  const drop = useRef<HTMLDivElement>(null)
  // The empty dependency list makes this run on mount and not on each render. The result is
  // ignored, as the import only has to bring the editor's module into the cache before somebody
  // opens a translation.
  useEffect(() => {
    // The next step is nearly always a file.
    void import('../editor/EditorView.tsx')
  }, [])
  // Every figure on the page, the cards and the export start from this list, so they all agree on
  // which translations belong to the project.
  const own = allTranslations.filter(({ project_id }) => project_id === project.id)
  const progress = progressOf(own)
  const returned = useReturned(project.id)
  // Adds up the segments sent back over all translations: with 2 for one language and 3 for
  // another the header says 5, while each card shows its own number.
  const sentBack = sum([...returned.values()])
  const add: Command = {
    id: 'versalo.file.add',
    label: 'Add files',
    icon: FileUp,
    available: canEdit,
    // Clicks the first button inside the drop area, so the command opens the same chooser as a
    // click there. Any other button placed before it in that wrapper would be clicked instead. If
    // the area isn't rendered, the ref is null and nothing happens.
    run: () => drop.current?.querySelector('button')?.click(),
  }
  // Saves what exists in translation, confirmed or not, after asking when something is unfinished.
  // It is offered once the project has at least one translation.
  const saveAll: Command = {
    id: 'versalo.files.save',
    label: 'Save translated files',
    icon: FileDown,
    available: own.length > 0,
    run: async () => {
      // Locked segments count as settled just like confirmed ones. With 100 segments, 70 confirmed
      // and 10 locked, 20 are left and the question is asked; with 0 left the `||` below skips the
      // dialog and goes straight to saving.
      const left = progress.segments - progress.byStatus.confirmed - progress.byStatus.locked
      const agreed =
        left === 0 ||
        (await confirm({
          title: `${counted(left, 'segment')} of ${project.name} not confirmed yet`,
          description:
            'Drafts go along as they are. What isn’t translated stays as it is in the original.',
          confirmLabel: 'Save anyway',
        }))
      // Declining ends the run before the try block, so neither a file nor an error message comes
      // of it.
      if (!agreed) return
      try {
        // The rows are those of the whole workspace, so they are filtered by project before they
        // go to the export, in step with `own`, which is filtered already.
        const { rows } = fileList
        await saveTranslatedFiles(
          project.name,
          rows.filter(({ project_id }) => project_id === project.id),
          own,
        )
      } catch (error) {
        // A failure ends here as a message that carries the reason. Without the catch, the
        // rejection would go to whatever ran the command.
        toast.error('The translated files could not be made', {
          description: (error as Error).message,
        })
      }
    },
  }
  // Registers the same two objects that the header uses, so label, availability and action can't
  // drift apart between the places that show them.
  useCommands([add, saveAll])
  // The `!` relies on each status a project can have being a key of `projectStatuses`. A status
  // without an entry would make the badge below throw while rendering, so a new one has to be
  // added there first.
  const look = projectStatuses[project.status]!
  return (
    <>
      <PageHeader
        title={project.name}
        aside={<StatusBadge tone={look.tone}>{look.label}</StatusBadge>}
        description={project.description}
        actions={
          <>
            <IconButton icon={ArrowLeft} label="All projects" onClick={() => open('projects')} />
            <CommandMenu
              label="More"
              commands={[
                saveAll,
                ...projectCommands(project, {
                  canEdit,
                  onEdit: () => setEditing(true),
                  // A deleted project has nothing left to show on this page, so the user is taken
                  // to the list of all projects.
                  onRemoved: () => open('projects'),
                }),
              ]}
            />
            <CommandButton command={add} variant="default" />
          </>
        }
      />
      {progress.segments > 0 && (
        <Card className="flex shrink-0 flex-col gap-2.5">
          <div className="flex flex-wrap items-baseline gap-x-4">
            <h2 className="font-medium">Translation Progress</h2>
            <p className="font-semibold text-xl tabular-nums">{progress.done}%</p>
            <p className="text-muted-foreground">
              {figure(progress.byStatus.confirmed + progress.byStatus.locked)} of{' '}
              {counted(progress.segments, 'segment')} confirmed, {progress.translated}% translated,{' '}
              {counted(progress.words, 'word')}
              {progress.wordsLeft > 0 && `, ${counted(progress.wordsLeft, 'word')} left to confirm`}
            </p>
            {sentBack > 0 && (
              <p className="text-warning">{counted(sentBack, 'segment')} sent back by review</p>
            )}
            {project.deadline && <p className="ml-auto">Due {day(project.deadline as Day)}</p>}
          </div>
          <StatusBar progress={progress} className="h-2" />
          <StatusLegend progress={progress} />
        </Card>
      )}
      <QueryView query={fileList.query} failure="Failed to load files" isEmpty={() => false}>
        {(rows) => (
          <ul className="flex shrink-0 flex-col gap-3 empty:hidden">
            {rows
              .filter(({ project_id }) => project_id === project.id)
              .map((file) => (
                <FileCard
                  key={file.id}
                  file={file}
                  languages={project.target_languages}
                  returned={returned}
                  translations={own.filter(({ file_id }) => file_id === file.id)}
                  canEdit={canEdit}
                />
              ))}
          </ul>
        )}
      </QueryView>
      {canEdit && (
        <div ref={drop} className="shrink-0">
          <FileDrop
            multiple
            picks={sourceFileTypes}
            title="Drop files here, or choose them"
            hint="XLIFF, PO, JSON, YAML, CSV or plain text"
            onFiles={setDropped}
          />
        </div>
      )}
      <Section title="What happened">
        <History of={{ recordId: project.id }} words={words} write={writeValue} />
      </Section>
      {isEditing && (
        <ProjectDialog
          workspaceId={project.workspace_id}
          project={project}
          onClose={() => setEditing(false)}
        />
      )}
      {dropped && (
        <ImportDialog
          workspaceId={project.workspace_id}
          project={project}
          files={dropped}
          onClose={() => setDropped(undefined)}
        />
      )}
    </>
  )
}

/**
 * What a card needs from the page. It loads nothing itself and relies on the page to pass data
 * that belongs to its file.
 */
interface FileCardProps {
  file: SourceFile
  /** Those of its project. */
  languages: readonly string[]
  /** How many segments a reviewer sent back, by their translation. */
  returned: ReadonlyMap<string, number>
  /**
   * Already narrowed to this file by the page. The card relies on that, for instance when it
   * decides whether a language is the last one.
   */
  translations: readonly Translation[]
  canEdit: boolean
}

/**
 * Draws one file with a button per translation that leads to the editor, followed by buttons for
 * the project's languages that it lacks. Saving the original, removing a language and deleting the
 * file sit in the menu.
 */
function FileCard({ file, languages, returned, translations: own, canEdit }: FileCardProps) {
  const { open } = useFrame()
  // One flag serves all the "Translate into" buttons of the card, so while one language is being
  // added the others are disabled as well.
  const [busy, run] = useBusy()
  // With project languages de, fr and it and a translation into de, this gives fr and it. The
  // buttons for them appear only if the user can edit and the file has some translation already. A
  // language that the project has since dropped still shows, because the existing ones are listed
  // from `own`.
  const missing = languages.filter((code) => !own.some(({ language }) => language === code))
  // The ids end in the id of the file or translation, since several cards are on the page at once
  // and their commands would otherwise share an id.
  const commands: Command[] = [
    {
      id: `versalo.file.save.${file.id}`,
      label: 'Save the original',
      icon: Download,
      // The stored path finds the file, and the original name goes along as the one to save it
      // under.
      run: () =>
        saveStoredFile('versalo', file.workspace_id, file.storage_path, file.original_name),
    },
    // The only one goes with its file.
    ...own.map(({ id, language }) => ({
      id: `versalo.language.remove.${id}`,
      label: `Remove ${getLanguageName(language)}`,
      icon: CircleMinus,
      available: canEdit && own.length > 1,
      // Removes one translation by its own id and leaves the file and its other languages alone.
      // Unlike deleting the file, the question isn't marked destructive, as the work returns when
      // the language is added again.
      run: async () => {
        const agreed = await confirm({
          title: `No longer translate “${file.original_name}” into ${getLanguageName(language)}?`,
          description: 'What was translated comes back if you add the language again.',
          confirmLabel: 'Remove it',
        })
        if (agreed) await removeLanguage(id)
      },
    })),
    {
      id: `versalo.file.remove.${file.id}`,
      label: 'Delete File',
      icon: Trash2,
      destructive: true,
      available: canEdit,
      // Nothing is removed until the question is answered with yes. The page stays open
      // afterwards, since only one file of the project is gone.
      run: async () => {
        const agreed = await confirm({
          title: `Delete “${file.original_name}”?`,
          description:
            'Its translations in all languages go with it. What was confirmed stays in the memory.',
          confirmLabel: 'Delete File',
          destructive: true,
        })
        if (agreed) await removeFile(file.id)
      },
    },
  ]
  return (
    <li>
      <Card className="flex flex-col gap-2 p-3">
        <div className="flex items-center gap-2">
          <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          <span className="truncate font-medium">{file.original_name}</span>
          <span className="ml-auto shrink-0 text-muted-foreground text-xs">
            {formatFileSize(file.file_size)}
          </span>
          <CommandMenu label={`More about ${file.original_name}`} commands={commands} />
        </div>
        <ul className="grid gap-1.5 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
          {own.map((translation) => {
            // The same calculation as for the whole project, given a list of one, so a card's
            // percentage and the total at the top follow the same rules.
            const progress = progressOf([translation])
            return (
              <li key={translation.id}>
                <Button
                  variant="outline"
                  className="h-auto w-full flex-col items-stretch gap-1.5 py-2"
                  onClick={() => open(`editor/${translation.id}`)}
                >
                  <span className="flex items-center justify-between gap-2">
                    <LanguageName code={translation.language} />
                    {returned.has(translation.id) && (
                      <span className="ml-auto text-warning text-xs">
                        {returned.get(translation.id)} sent back
                      </span>
                    )}
                    <span
                      className="text-muted-foreground text-xs tabular-nums"
                      title={`${counted(progress.wordsLeft, 'word')} left to confirm`}
                    >
                      {progress.done}% of {progress.segments}
                    </span>
                  </span>
                  <StatusBar progress={progress} />
                </Button>
              </li>
            )
          })}
          {canEdit &&
            own.length > 0 &&
            missing.map((code) => (
              <li key={code}>
                <Button
                  variant="ghost"
                  className="h-full w-full justify-start border border-dashed"
                  disabled={busy}
                  onClick={() => run(() => addLanguages(file, [code]))}
                >
                  <Plus aria-hidden /> Translate into {getLanguageName(code)}
                </Button>
              </li>
            ))}
        </ul>
      </Card>
    </li>
  )
}
