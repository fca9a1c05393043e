/*
 * Opens one section, to write for editors and to read for everybody else. `SectionEditor` loads
 * the text and picks `Writing` or `Reading`. In `Writing`, one keeper per mounted section holds
 * the text: `SectionText` connects it to the editor, `SaveStatus` shows how it stands, and saving,
 * publishing and templates draw on it. The title goes its own way through `rename`. Publishing
 * takes only an id, so both title and text have to be stored before it is called.
 */
import { useQuery } from '@tanstack/react-query'
import type { Editor } from '@tiptap/core'
import {
  ArrowDownToLine,
  ChevronLeft,
  Ellipsis,
  Globe,
  LayoutTemplate,
  MessageSquare,
  Trash2,
} from 'lucide-react'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import type { Json } from '#core/data/client.ts'
import { useSignedFile } from '#core/richText/blocks/media/useSignedFile.ts'
import { readerViews } from '#core/richText/blocks/readerViews.tsx'
import type { StoredText, TextKeeper } from '#core/richText/keeping/keepText.ts'
import { UnsavedNote } from '#core/richText/keeping/UnsavedNote.tsx'
import { RichText } from '#core/richText/RichText.tsx'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import type { PageKey } from '../parts/pages.ts'
import { useOfferly } from '../parts/useOfferly.ts'
import {
  commentCounts,
  deleteSections,
  publish,
  type Section,
  sections,
  takeOff,
} from '../records/sections.ts'
import { keeperOf, sectionText } from '../records/sectionText.ts'
import { templates } from '../records/templates.ts'
import { ContentScheduleButton } from './ContentScheduleButton.tsx'
import { SectionCommentThread } from './SectionCommentThread.tsx'
import { pictureStore, sectionKit } from './sectionKit.ts'
import { sectionState } from './sectionState.ts'

/**
 * Made once for the module, so `RichText` gets the same views on every render.
 */
const memberViews = readerViews(useSignedFile)

interface SectionEditorProps {
  section: Section
  /** To the list, where there is no room beside it. */
  onBack?: () => void
}

export function SectionEditor({ section, onBack }: SectionEditorProps) {
  const { userId, canEdit } = useOfferly()
  // The text is asked for by itself, apart from the row in `section`, which the list already has.
  const query = useQuery(sectionText(section.id))
  return (
    <section aria-label={section.title} className="flex min-w-0 flex-1 flex-col">
      <QueryView query={query} failure="The section could not be loaded.">
        {(text) =>
          canEdit && userId ? (
            <Writing section={section} text={text} userId={userId} onBack={onBack} />
          ) : (
            <Reading section={section} text={text} onBack={onBack} />
          )
        }
      </QueryView>
    </section>
  )
}

const BackButton = ({ onBack }: Pick<SectionEditorProps, 'onBack'>) =>
  onBack && <IconButton icon={ChevronLeft} label="All sections" onClick={onBack} />

const headClass = 'flex shrink-0 flex-wrap items-center gap-x-2 gap-y-1 border-b px-4 py-2'
const textClass = 'mx-auto w-full max-w-3xl px-6 py-5'

interface WritingProps extends SectionEditorProps {
  text: StoredText
  userId: string
}

function Reading({ section, text, onBack }: Omit<WritingProps, 'userId'>) {
  const { label, tone } = sectionState(section, Date.now())
  return (
    <>
      <header className={headClass}>
        <BackButton onBack={onBack} />
        <h2 dir="auto" className="min-w-0 flex-1 truncate font-semibold text-base">
          {section.title}
        </h2>
        <StatusBadge tone={tone}>{label}</StatusBadge>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <RichText content={text.document} views={memberViews} className={textClass} />
        <SectionCommentThread sectionId={section.id} />
      </div>
    </>
  )
}

function Writing({ section, text, userId, onBack }: WritingProps) {
  const { id, workspace_id, title, status, page } = section
  // Made on the first render and kept, even when the query brings a newer `text`. A second keeper
  // would know nothing of what was typed into the first. Later versions come in through `catchUp`
  // in `SectionText`.
  const [keeper] = useState(() => keeperOf({ id, workspace_id }, text, userId))
  const { data: counts } = useQuery(commentCounts(workspace_id, page as PageKey))
  // Has three states: `undefined` follows the number of comments, while `true` and `false` are
  // what the user chose and win over it. While the counts load, the thread stays closed.
  const [talkWish, setTalkWish] = useState<boolean>()
  // An empty thread below each text would only be in the way.
  const showsTalk = talkWish ?? Boolean(counts?.get(id))
  // Holds the latest storing of the title, so that `save` can wait for it. It is a ref because
  // nothing on the screen depends on it.
  const naming = useRef<Promise<unknown>>(undefined)
  const rename = (typed: string) => {
    const next = typed.trim()
    // An empty title and an unchanged one aren't stored, so `save` can call this each time without
    // a needless update.
    if (next && next !== title) naming.current = sections.update({ id, title: next })
  }
  const titleInput = useDraft(title, rename)
  const { label, tone } = sectionState(section, Date.now())
  const isPublished = status === 'published'

  /** False where something typed isn't stored, which the head of the section then says. */
  const save = async () => {
    // Shortcuts leave the field that is being typed in as it is.
    rename(titleInput.value)
    // `rename` has to come first, since it sets the promise awaited here. If either part fails,
    // `save` fails too, and nothing is published. Without a rename the value is `undefined`, which
    // `Promise.all` lets pass.
    await Promise.all([keeper.flush(), naming.current])
    // The end of the flush isn't taken as success by itself. The keeper's status decides.
    return keeper.state().status === 'saved'
  }
  const publishing: Command = {
    id: `offerly.publish.${id}`,
    label: isPublished ? 'Publish changes' : 'Publish',
    icon: Globe,
    shortcut: '⌘⇧P',
    // Saves first, because `publish` gets no text and can only work with what is stored. If the
    // text isn't saved, the section stays as it was and a message says so.
    run: async () => {
      if (await save()) await publish([id])
      else toast.error('Not published: the text isn’t saved yet.')
    },
  }
  useCommands([
    { id: 'offerly.save', label: 'Save section', shortcut: '⌘S', run: save },
    publishing,
  ])
  const others: Command[] = [
    {
      id: `offerly.template.${id}`,
      label: 'Save as template',
      icon: LayoutTemplate,
      // Takes the text from the keeper rather than from the loaded query, which may be older. The
      // name is the stored title, not one that is still being typed.
      run: () =>
        templates.add({
          workspace_id,
          name: title,
          type: page,
          content: keeper.content() as unknown as Json,
        }),
    },
    {
      id: `offerly.takeOff.${id}`,
      label: 'Take off the page',
      icon: ArrowDownToLine,
      available: isPublished,
      run: () => takeOff([id]),
    },
    {
      id: `offerly.delete.${id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      // Nothing is deleted unless the question is answered with yes.
      run: async () => {
        const agreed = await confirm({
          title: `Delete “${title}”?`,
          description: 'Its text and comments go with it, also for visitors.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (agreed) await deleteSections([id])
      },
    },
  ]

  // The publish button is left out only for a published section without changes. A draft has it,
  // and so does a published section with changes. The command itself stays registered, so its
  // shortcut doesn't depend on the button.
  return (
    <>
      <header className={headClass}>
        <BackButton onBack={onBack} />
        <input
          aria-label="Title"
          dir="auto"
          maxLength={300}
          className="min-w-40 flex-1 rounded-sm bg-transparent font-semibold text-base outline-none focus-visible:bg-accent/60"
          {...titleInput}
        />
        <div className="ml-auto flex items-center gap-2">
          <SaveStatus keeper={keeper} onSave={async () => void (await save())} />
          <StatusBadge tone={tone}>{label}</StatusBadge>
          <IconButton
            icon={MessageSquare}
            label={showsTalk ? 'Hide comments' : 'Show comments'}
            onClick={() => setTalkWish(!showsTalk)}
          />
          <ContentScheduleButton
            publishAt={section.publish_at}
            expireAt={section.expire_at}
            isDraft={!isPublished}
            onSave={(publish_at, expire_at) => sections.update({ id, publish_at, expire_at })}
          />
          <DropdownMenu align="end" trigger={<IconButton icon={Ellipsis} label="More" />}>
            {others.map((command) => (
              <CommandItem key={command.id} command={command} />
            ))}
          </DropdownMenu>
          {!(isPublished && !section.has_changes) && (
            <CommandButton command={publishing} size="sm" variant="default" />
          )}
        </div>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <SectionText keeper={keeper} revision={section.body_revision} workspaceId={workspace_id} />
        {showsTalk && <SectionCommentThread sectionId={id} onClose={() => setTalkWish(false)} />}
      </div>
    </>
  )
}

function SaveStatus({ keeper, onSave }: { keeper: TextKeeper; onSave: () => Promise<void> }) {
  // Subscribing here rather than in `Writing` means that a change of status renders this small
  // note again and not the whole editor. The keeper's functions are passed on by themselves, so
  // they can't rely on `this`, and `state` has to return the same value until something changes.
  const { status } = useSyncExternalStore(keeper.subscribe, keeper.state)
  if (status === 'failed') {
    return <UnsavedNote keeper={keeper} label="Failed to save. Try again" onSave={onSave} />
  }
  return (
    <span role="status" className="shrink-0 text-muted-foreground text-xs">
      {status === 'saved' ? 'Saved' : 'Saving…'}
    </span>
  )
}

interface SectionTextProps {
  keeper: TextKeeper
  revision: number
  workspaceId: string
}

function SectionText({ keeper, revision, workspaceId }: SectionTextProps) {
  // The function itself is passed, so React calls it once, for the first render. From then on the
  // editor holds the text, and renders don't hand it a new start.
  const [content] = useState(keeper.content)
  // Kept in state so that the editor gets the same function on each render.
  const [addPicture] = useState(() => pictureStore(workspaceId))
  // Empty until the editor reports that it is ready, and the keeper can't follow it before.
  const [editor, setEditor] = useState<Editor>()
  // What `follow` returns becomes the clean-up of the effect, which runs when the editor or the
  // keeper changes and when the section is closed.
  useEffect(() => (editor ? keeper.follow(editor) : undefined), [editor, keeper])
  // Runs at the start and whenever the section's row arrives with another revision, for instance
  // after somebody else has stored the text. A failure is swallowed, because a later revision or
  // save gives another chance.
  useEffect(() => {
    keeper.catchUp(revision).catch(() => {
      // The next change of the section, or the next save, brings it in.
    })
  }, [keeper, revision])
  return (
    <div className={textClass}>
      <RichTextEditor
        label="Section text"
        kit={sectionKit}
        addPicture={addPicture}
        placeholder="Write what visitors should read…"
        content={content}
        onEditorReady={setEditor}
        className="min-h-72"
      />
    </div>
  )
}
