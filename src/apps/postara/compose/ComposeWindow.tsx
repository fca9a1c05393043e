/*
 * Shows one letter in a floating window and holds what is written until it is sent, closed or
 * discarded. The fields, the editor and the attachments change one draft state, and an effect
 * passes the changed draft to the saver. Sending runs a row of checks, halts the saver and hands
 * the letter with its leftover files to onSend. The latest draft, the known answers and whether
 * the letter is done with live in refs, so that long-lived callbacks and the cleanup on close read
 * current values.
 */
import type { Editor } from '@tiptap/core'
import { ChevronDown, Clock, Minus, Paperclip, Trash2, X } from 'lucide-react'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { type SendPreset, sendPresets } from '../inbox/snoozeTimes.ts'
import { TimeMenu } from '../inbox/TimeMenu.tsx'
import { uploadFile } from '../outbox/sendMail.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailAccount } from '../records/mail.ts'
import { useSignatures, useSnippets } from '../records/snippets.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { AiWritingBar } from './AiWritingBar.tsx'
import { answersOf } from './answersOf.ts'
import {
  type ComposeDraft,
  type ComposeFile,
  isBlankDraft,
  textOfHtml,
  withSignature,
} from './composeDraft.ts'
import { draftSaver, type SaveState } from './draftSaver.ts'
import { letterText, letterToolbar } from './letterText.ts'
import { RecipientField } from './RecipientField.tsx'
import { useRecipientSuggestions } from './rankRecipients.ts'
import { SmartCompose } from './SmartCompose.tsx'
import { SnippetPicker } from './SnippetPicker.tsx'

interface ComposeWindowProps {
  /** The mailbox from which it leaves, whichever is shown by then. */
  account: MailAccount | undefined
  /**
   * The starting point only. The window writes on its own copy and compares with this one to tell
   * whether anything was changed.
   */
  draft: ComposeDraft
  draftId: string
  /** To be kept as it is, before anybody changes it. */
  isLoose?: boolean
  /**
   * Shown folded below the text. It stays out of the body, so the checks and the writing help
   * don't take it for part of the letter.
   */
  quote: Promise<string>
  onClose: () => void
  /** Files that could not be uploaded go along by themselves. */
  onSend: (draft: ComposeDraft, files: File[], later?: Date) => Promise<void>
}

/**
 * Ctrl and Enter, or Command and Enter on a Mac.
 */
const isSendKey = ({ key, metaKey, ctrlKey }: React.KeyboardEvent) =>
  key === 'Enter' && (metaKey || ctrlKey)

/** Mail servers take no more, with all files of a letter. */
const largest = 25_000_000

/**
 * What the editor is made with. takeEditor puts the letter's own text in as soon as the editor is
 * there.
 */
const empty = { type: 'doc', content: [{ type: 'paragraph' }] } as const

/** A letter that is being written, over whatever is shown below. */
export default function ComposeWindow({
  account,
  draft: begun,
  draftId,
  isLoose,
  quote,
  onClose,
  onSend,
}: ComposeWindowProps) {
  const { t, dir } = useMailLocale()
  const { user } = useAuth()
  const { accounts, demoMode } = useMailAccounts()
  const accountId = account?.id ?? null
  const suggestions = useRecipientSuggestions(accountId, account?.address)
  const signatures = useSignatures(accountId)
  const snippets = useSnippets(accountId)
  const [draft, setDraft] = useState(begun)
  // Files that couldn't be uploaded for want of a connection. They exist in this window alone
  // until onSend takes them along.
  const [files, setFiles] = useState<File[]>([])
  // A count and not a flag, because a second batch can be dropped while the first still uploads.
  // Sending is off until it is back at 0.
  const [uploading, setUploading] = useState(0)
  // Copies are open from the start when the letter already has some, so that nobody is written to
  // unseen.
  const [hasCopies, setCopies] = useState(begun.cc.length + begun.bcc.length > 0)
  const [isSmall, setSmall] = useState(false)
  const [isBusy, setBusy] = useState(false)
  const [saveState, setSaveState] = useState<SaveState>('idle')
  const [editor, setEditor] = useState<Editor>()
  const [quoted, setQuoted] = useState('')
  // A quote that can't be fetched leaves this empty, and the fold below the text isn't drawn.
  useEffect(() => void quote.then(setQuoted, () => {}), [quote])
  // The answers known when the letter was begun, against which submit compares. Undefined until
  // they have been looked up, and then there is nothing to compare.
  const answers = useRef<string[]>(undefined)
  // Looks once the quote has settled, whether it came or failed.
  useEffect(() => {
    const look = async () => {
      answers.current = await answersOf(begun.replyToThreadId)
    }
    void quote.then(look, look)
  }, [quote, begun.replyToThreadId])
  // Renewed with each draw, for callbacks that were made in an earlier one, such as takeEditor and
  // a running attach.
  const latest = useRef(draft)
  latest.current = draft
  // True once the letter is on its way or thrown away. It keeps the cleanup below from writing it
  // back among the drafts.
  const isSent = useRef(false)
  // Merges into the newest state, so that two changes in a row, as sign makes them, don't undo
  // each other.
  const edit = useCallback(
    (change: Partial<ComposeDraft>) => setDraft((now) => ({ ...now, ...change })),
    [],
  )

  // One saver for a mailbox and draft. Samples, and a letter without a mailbox, have none, which
  // is why it is called with a question mark throughout.
  const saver = useMemo(
    () => (accountId && !demoMode ? draftSaver(accountId, draftId, setSaveState) : undefined),
    [accountId, draftId, demoMode],
  )
  // Compares by identity: until the first edit the draft is the very object that came in, so just
  // opening a letter saves nothing. A loose letter is passed on at once.
  useEffect(() => {
    if (draft !== begun || isLoose) saver?.change(draft)
  }, [draft, begun, isLoose, saver])
  // Writes out what is still waiting when the page goes away, when the connection returns and when
  // the window closes.
  useEffect(() => {
    const leave = () => void (isSent.current || saver?.flush())
    window.addEventListener('pagehide', leave)
    window.addEventListener('online', leave)
    return () => {
      window.removeEventListener('pagehide', leave)
      window.removeEventListener('online', leave)
      // The cleanup flushes, too, since closing the window fires neither of the two events.
      leave()
    }
  }, [saver])

  // Called with the editor when it is made, which happens again after the window was minimized,
  // because that takes the editor off the page.
  const takeEditor = useCallback(
    (made: Editor) => {
      setEditor(made)
      // Takes the latest body and not the one the letter began with, so that a restored window
      // goes on where the text stood. It comes before the listener is attached, so filling in the
      // text isn't taken for a change.
      made.commands.setContent(latest.current.body)
      // An editor without text still gives "<p></p>" as its HTML. An empty string lets the draft
      // count as blank.
      const read = () => edit({ body: made.isEmpty ? '' : made.getHTML() })
      made.on('update', read)
      // With recipients in place, writing starts above the signature or whatever else the body
      // holds. Otherwise the To field takes the focus.
      if (latest.current.to.length > 0) made.commands.focus('start')
    },
    [edit],
  )
  // Swaps one signature for another, or for none when the id is empty. The old content is looked
  // up first, as withSignature needs it next to the new one.
  const sign = (id: string) => {
    const contentOf = (one?: string) => signatures.find((each) => each.id === one)?.content ?? ''
    const before = contentOf(latest.current.signatureId)
    edit({ signatureId: id || undefined })
    // Before the editor is there, just the choice is noted.
    if (!editor) return
    editor.commands.setContent(withSignature(editor.getHTML(), before, contentOf(id)))
    // Takes the new text over directly, whether or not setContent reported the change.
    edit({ body: editor.getHTML() })
  }
  // A letter that nobody began before ends with the usual signature.
  const usual = signatures.find(({ is_default }) => is_default)?.id
  // A letter that comes with a signature or with text counts as signed, so a restored draft
  // doesn't get a second one.
  const isSigned = useRef(begun.signatureId !== undefined || begun.body !== '')
  // Runs after each draw without a list of dependencies, because the editor and the signatures
  // arrive in either order. The ref lets it act once.
  useEffect(() => {
    if (!editor || !usual || isSigned.current) return
    // Set before signing, which changes the state and so brings this effect round again.
    isSigned.current = true
    sign(usual)
    // New content moves the cursor, so it is put back to the top, above the signature.
    editor.commands.focus('start')
  })

  // Uploads one file after another and adds up the size as it goes. With 20 MB attached, a file of
  // 6 MB is refused and one of 4 MB after it is still taken, as 24 MB fit.
  const attach = async (chosen: readonly File[]) => {
    // Files that wait for a connection count as well, since they travel with the same letter.
    let size = [...latest.current.attachments, ...files].reduce((sum, each) => sum + each.size, 0)
    for (const file of chosen) {
      if (size + file.size > largest) {
        toast.error(t('compose.uploadFailed', { name: file.name }), {
          description: t('compose.tooLarge'),
        })
        // Goes on to the next file, which may be small enough.
        continue
      }
      // Added up here, because the draft and the files read above don't show what this loop has
      // taken since.
      size += file.size
      setUploading((count) => count + 1)
      await uploadFile(user?.id ?? '', file)
        .then(
          (uploaded) =>
            setDraft((now) => ({ ...now, attachments: [...now.attachments, uploaded] })),
          (error: Error) => {
            // An error while online, with a message that names neither fetch nor network, is the
            // file's own: it is reported and the file dropped. Otherwise the connection is blamed,
            // and the file is kept to go along with the letter.
            if (navigator.onLine && !/fetch|network/i.test(error.message))
              toast.error(t('compose.uploadFailed', { name: file.name }), {
                description: error.message,
              })
            else setFiles((now) => [...now, file])
          },
        )
        .finally(() => setUploading((count) => count - 1))
    }
  }
  // Text in the recipient fields that hasn't become an address. Nothing drawn depends on it, so a
  // ref is enough.
  const rests = useRef<Partial<Record<'to' | 'cc' | 'bcc', string>>>({})
  // Checks from the certain to the doubtful: unreadable or missing recipients stop the letter,
  // while a missing file, a missing subject or a newer answer only asks. The letter is put
  // together once at the start, so the questions and the sending are about the same text.
  const submit = async (later?: Date) => {
    // An address that was finished by the same press counts, too.
    flushSync(() => {})
    // The body is read from the editor itself, so it doesn't hang on the last update having
    // reached the draft. Without an editor the draft's own body is used.
    const letter = {
      ...latest.current,
      body: editor?.isEmpty ? '' : (editor?.getHTML() ?? latest.current.body),
    }
    // Leftovers from To, Cc and Bcc are named together. Sending without them would quietly leave
    // somebody out.
    const nobody = Object.values(rests.current).filter(Boolean).join(', ')
    if (nobody) return toast.error(t('common.wrongPeople', { people: nobody }))
    if (letter.to.length + letter.cc.length + letter.bcc.length === 0)
      return toast.error(t('compose.noRecipient'))
    // Looks for words in English, German and Arabic that promise a file. "Attached" and
    // "attachments" count, a bare "attach" doesn't. The Arabic word has no \b, as that knows just
    // Latin letters, digits and the underscore.
    const forgets =
      /\battach(ed|ment)|\banbei\b|مرفق/i.test(textOfHtml(letter.body)) &&
      letter.attachments.length + files.length === 0
    if (
      forgets &&
      !(await confirm({ title: t('compose.noFile'), confirmLabel: t('compose.sendAnyway') }))
    )
      return
    if (
      !letter.subject.trim() &&
      !(await confirm({ title: t('compose.noSubject'), confirmLabel: t('compose.sendAnyway') }))
    )
      return
    // Set after the first questions, so that turning one of them down leaves the button as it was.
    setBusy(true)
    // If a and b were known and a, b and c are there now, c is new and the question comes up. A
    // lookup that fails falls back to the known ones, finds nothing new and doesn't hold the
    // letter up.
    const known = answers.current
    const there = known && (await answersOf(letter.replyToThreadId, true).catch(() => known))
    const isAnswered = there?.some((id) => !known?.includes(id))
    const question = { title: t('compose.answered'), confirmLabel: t('compose.sendAnyway') }
    // Turned down, the letter stays open for changes and the button works again.
    if (isAnswered && !(await confirm(question))) return setBusy(false)
    // Has to be set before onSend, which closes the window: the cleanup would otherwise flush the
    // draft of a letter that is leaving.
    isSent.current = true
    // Taken back, or refused, it is found among the drafts.
    saver?.change(letter)
    // Saving is halted before the letter is handed over. If that fails, goOn takes it up again.
    await saver?.stop()
    try {
      await onSend(letter, files, later)
    } catch (error) {
      // The letter is still being written, so closing the window has to save it again.
      isSent.current = false
      void saver?.goOn()
      toast.error(t('send.failed'), { description: (error as Error).message })
      setBusy(false)
    }
  }
  /** The draft stays, but for files that only this window has. */
  const close = async () => {
    const question = {
      title: t('compose.losesFiles', { names: files.map(({ name }) => name).join(', ') }),
      confirmLabel: t('compose.closeAnyway'),
      destructive: true,
    }
    // Without such files there is nothing to lose, and the window closes unasked. The cleanup then
    // saves the draft.
    if (files.length === 0 || (await confirm(question))) onClose()
  }
  const discard = async () => {
    // A blank letter is thrown away without a question.
    const isWorth = !isBlankDraft(draft)
    if (
      isWorth &&
      !(await confirm({
        title: t('compose.discard'),
        confirmLabel: t('common.delete'),
        destructive: true,
      }))
    )
      return
    // Comes before onClose for the same reason as in submit: the cleanup must not save what was
    // just thrown away.
    isSent.current = true
    void saver?.discard()
    onClose()
  }
  // Puts uploaded and waiting files into one list, where each chip knows from which of the two
  // states it has to be removed.
  const chips: { file: ComposeFile | File; remove: () => void }[] = [
    ...draft.attachments.map((file) => ({
      file,
      // Compared as objects, so of two files with the same name the right one goes.
      remove: () => edit({ attachments: draft.attachments.filter((each) => each !== file) }),
    })),
    ...files.map((file) => ({
      file,
      remove: () => setFiles(files.filter((each) => each !== file)),
    })),
  ]
  // Minimizing leaves the header and takes the rest off the page, the editor included. The draft,
  // the waiting files and the leftovers live in this component and outlast it.
  return (
    <section
      dir={dir}
      aria-label={t('compose.title')}
      onKeyDownCapture={(event) => {
        // Before the text takes it for a new line where the cursor stands.
        if (!isSendKey(event) || !editor?.view.dom.contains(event.target as Node)) return
        event.preventDefault()
        // Without this, the key would travel on to the text and to onKeyDown below, and the letter
        // would be submitted twice.
        event.stopPropagation()
        void submit()
      }}
      onKeyDown={(event) => {
        // Reached from the fields outside the text. Their own handlers run first, so an address
        // may just have been finished by the same press.
        if (isSendKey(event)) {
          event.preventDefault()
          void submit()
        }
        // An Escape that something inside has already used, and marked as such, doesn't close the
        // window as well.
        if (event.key === 'Escape' && !event.defaultPrevented) void close()
      }}
      onPaste={(event) => {
        // A table comes with a picture of itself.
        const { files: pasted, types } = event.clipboardData
        // A clipboard with plain text is left to the field it is pasted into. Otherwise its files
        // are attached, and with none the loop in attach does nothing.
        if (!types.includes('text/plain')) void attach([...pasted])
      }}
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => {
        // Keeps the browser from opening the dropped file in place of the page.
        event.preventDefault()
        void attach([...event.dataTransfer.files])
      }}
      className={cn(
        'fixed end-4 bottom-0 z-40 flex w-[min(42rem,calc(100vw-2rem))] animate-appear flex-col rounded-t-lg border bg-popover shadow-xl',
        isSmall ? 'h-10' : 'h-[min(38rem,calc(100vh-4rem))]',
      )}
    >
      <header className="flex h-10 shrink-0 items-center gap-1 border-b ps-3 pe-1">
        <h2 className="truncate font-medium">{draft.subject || t(`compose.mode.${draft.mode}`)}</h2>
        <span aria-live="polite" className="ms-auto text-muted-foreground text-xs">
          {saveState !== 'idle' && t(`compose.save.${saveState}`)}
        </span>
        <IconButton
          variant="ghost"
          size="icon-sm"
          icon={isSmall ? ChevronDown : Minus}
          label={t(isSmall ? 'compose.restore' : 'compose.minimize')}
          onClick={() => setSmall(!isSmall)}
        />
        <IconButton
          variant="ghost"
          size="icon-sm"
          icon={X}
          label={t('compose.close')}
          onClick={close}
        />
      </header>
      {!isSmall && (
        <>
          {accounts.length > 1 && account && (
            <p className="truncate border-b px-3 py-1 text-muted-foreground text-xs">
              {t('compose.from', { address: account.address })}
            </p>
          )}
          <div className="relative">
            <RecipientField
              label={t('compose.to')}
              people={draft.to}
              onChange={(to) => edit({ to })}
              onRest={(rest) => {
                // An empty rest clears the entry, as submit skips empty ones.
                rests.current.to = rest
              }}
              suggestions={suggestions}
              autoFocus={begun.to.length === 0}
            />
            {!hasCopies && (
              <Button
                variant="ghost"
                size="sm"
                className="absolute end-2 top-1"
                onClick={() => setCopies(true)}
              >
                {t('compose.copies')}
              </Button>
            )}
          </div>
          {hasCopies && (
            <>
              <RecipientField
                label={t('compose.cc')}
                people={draft.cc}
                onChange={(cc) => edit({ cc })}
                onRest={(rest) => {
                  rests.current.cc = rest
                }}
                suggestions={suggestions}
              />
              <RecipientField
                label={t('compose.bcc')}
                people={draft.bcc}
                onChange={(bcc) => edit({ bcc })}
                onRest={(rest) => {
                  rests.current.bcc = rest
                }}
                suggestions={suggestions}
              />
            </>
          )}
          <input
            aria-label={t('compose.subject')}
            placeholder={t('compose.subject')}
            value={draft.subject}
            onChange={({ target }) => edit({ subject: target.value })}
            className="h-9 shrink-0 border-b bg-transparent px-3 font-medium outline-none"
          />
          {!demoMode && <AiWritingBar account={account} editor={editor} draft={draft} />}
          <div className="relative min-h-0 flex-1 overflow-y-auto">
            <RichTextEditor
              content={empty as never}
              label={t('compose.body')}
              placeholder={t('compose.placeholder')}
              kit={letterText}
              toolbar={letterToolbar}
              isPage
              className="min-h-3/4 bg-popover [--text-padding:0.75rem]"
              onEditorReady={takeEditor}
            />
            {editor && (
              <SnippetPicker
                editor={editor}
                snippets={snippets}
                draft={draft}
                sender={account}
                onSubject={(subject) => draft.subject.trim() || edit({ subject })}
              />
            )}
            {quoted && (
              <details className="px-4 pb-3 text-muted-foreground">
                <summary className="w-fit cursor-default rounded bg-accent px-2">•••</summary>
                <p className="mt-2 line-clamp-6 whitespace-pre-wrap border-s-2 ps-3 text-xs">
                  {textOfHtml(quoted)}
                </p>
              </details>
            )}
          </div>
          {editor && account && <SmartCompose account={account} editor={editor} draft={draft} />}
          {chips.length > 0 && (
            <ul className="flex max-h-20 shrink-0 flex-wrap gap-1 overflow-y-auto border-t px-3 py-1.5">
              {chips.map(({ file, remove }) => (
                <li
                  key={'path' in file ? (file.path ?? file.part) : `${file.name} ${file.size}`}
                  className="flex items-center gap-1 rounded bg-accent ps-2 pe-1 text-xs"
                >
                  <Paperclip aria-hidden className="size-3" />
                  {file.name}{' '}
                  <span className="text-muted-foreground">{formatFileSize(file.size)}</span>
                  <button
                    type="button"
                    aria-label={t('compose.removeFile', { name: file.name })}
                    onClick={remove}
                  >
                    <X aria-hidden className="size-3" />
                  </button>
                </li>
              ))}
            </ul>
          )}
          <footer className="flex shrink-0 items-center gap-1 border-t px-3 py-2">
            <Button busy={isBusy} disabled={uploading > 0} onClick={() => submit()}>
              {t(uploading > 0 ? 'compose.uploading' : 'compose.send')}
            </Button>
            <TimeMenu
              trigger={
                <IconButton variant="ghost" icon={Clock} label={t('scheduleSend.heading')} />
              }
              heading={t('scheduleSend.heading')}
              presets={sendPresets}
              labelOf={(id) => `scheduleSend.${id as SendPreset}`}
              hasHour
              onChoose={submit}
            />
            <label className="inline-flex">
              <span className="sr-only">{t('compose.attach')}</span>
              <input
                type="file"
                multiple
                className="peer sr-only"
                onChange={({ target }) =>
                  void attach([...(target.files ?? [])]).then(() => {
                    // Browsers report no change when the same file is chosen twice in a row, so
                    // the field is emptied once its files are dealt with.
                    target.value = ''
                  })
                }
              />
              <span
                title={t('compose.attach')}
                className="grid size-8 place-items-center rounded-md hover:bg-muted peer-focus-visible:ring-2 peer-focus-visible:ring-ring"
              >
                <Paperclip aria-hidden className="size-4" />
              </span>
            </label>
            {signatures.length > 0 && (
              <Select
                aria-label={t('compose.signature')}
                size="sm"
                className="max-w-40"
                options={[
                  { value: '', label: t('compose.noSignature') },
                  ...signatures.map(({ id, name }) => ({ value: id, label: name })),
                ]}
                value={draft.signatureId ?? ''}
                onValueChange={sign}
              />
            )}
            <Checkbox
              label={t('compose.trackOpen')}
              checked={draft.trackOpen ?? false}
              onCheckedChange={(trackOpen) => edit({ trackOpen })}
            />
            <IconButton
              variant="ghost"
              icon={Trash2}
              label={t('compose.discardLabel')}
              className="ms-auto"
              onClick={discard}
            />
          </footer>
        </>
      )}
    </section>
  )
}
