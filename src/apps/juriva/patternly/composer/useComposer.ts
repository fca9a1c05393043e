import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { holdAnswer, queryClient } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { readStored, writeStored } from '#core/frame/useStoredValue.ts'
import { mergeTexts } from '#core/richText/keeping/mergeTexts.ts'
import { isObject, readNumber } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { docToSections, sectionsToDoc } from '#lib/templates/sections.ts'
import { type TemplateText, templateText } from '../records/templates.ts'
import { templateSchema } from './templateKit.tsx'

/** What somebody typed and hasn't saved, with what it began from. */
interface Draft extends TemplateText {
  typed: RichDocument
}

function readDraft(key: string): Draft | undefined {
  const stored = readStored(key)
  if (!isObject(stored) || !isObject(stored.typed) || !isObject(stored.body)) return undefined
  return {
    revision: readNumber(stored.revision, 0),
    body: stored.body as unknown as RichDocument,
    typed: stored.typed as unknown as RichDocument,
  }
}

const isEmptyLine = (text: RichDocument) =>
  text.content?.[0]?.type === 'paragraph' && !text.content[0].content?.length

/** The words of both. An empty text has one empty line while it is worked on, which nobody typed. */
function merge(base: RichDocument, own: RichDocument, theirs: RichDocument): RichDocument {
  const whole = (text: RichDocument): RichDocument =>
    text.content?.length ? text : { type: 'doc', content: [{ type: 'paragraph' }] }
  const merged = mergeTexts(templateSchema, whole(base), whole(own), whole(theirs))
  const isAdded = isEmptyLine(merged) && !isEmptyLine(own) && !isEmptyLine(theirs)
  return isAdded ? { ...merged, content: merged.content?.slice(1) } : merged
}

const isTyping = () => Boolean(document.activeElement?.closest('.ProseMirror'))

const same = (a: RichDocument, b: RichDocument) => JSON.stringify(a) === JSON.stringify(b)

/**
 * A template as its writer has it: typing is theirs until they save, and waits on this device. What others save
 * comes in beside it.
 */
export function useComposer(templateId: string, stored: TemplateText, userId: string) {
  const key = `patternly-draft/${userId}/${templateId}`
  const [draft] = useState(() => readDraft(key))
  const [base, setBase] = useState<TemplateText>(draft ?? stored)
  const [sections, setSections] = useState(() => docToSections(draft?.typed ?? stored.body))
  const [isSaving, setSaving] = useState(false)
  const typed = useMemo(() => sectionsToDoc(sections), [sections])
  const clean = useMemo(() => sectionsToDoc(docToSections(base.body)), [base])
  const isDirty = useMemo(() => !same(typed, clean), [typed, clean])
  const latest = useRef({ base, typed, isDirty })
  latest.current = { base, typed, isDirty }

  // Another window has nothing to forget of what this one keeps.
  const isKept = useRef(Boolean(draft))
  useEffect(() => {
    if (isDirty) writeStored(key, { ...base, typed } satisfies Draft)
    else if (isKept.current) writeStored(key, undefined)
    isKept.current = isDirty
  }, [key, isDirty, base, typed])

  const take = useCallback((text: TemplateText, shown: RichDocument) => {
    setBase(text)
    setSections(docToSections(shown))
  }, [])

  // What somebody types in one window stands in their others too. As two people's words, it would be there twice once it is saved.
  useEffect(() => {
    const follow = async (event: StorageEvent) => {
      if (event.key !== key || (document.hasFocus() && isTyping())) return
      const shared = readDraft(key)
      if (shared) {
        isKept.current = true
        take(shared, shared.typed)
      } else if (isKept.current) {
        isKept.current = false
        // It was saved there, or discarded.
        const found = await queryClient.fetchQuery({ ...templateText(templateId), staleTime: 0 })
        take(found, found.body)
      }
    }
    addEventListener('storage', follow)
    return () => removeEventListener('storage', follow)
  }, [key, templateId, take])

  const isBehind = stored.revision > base.revision
  const catchUp = useCallback(() => {
    const own = latest.current
    if (isSaving || stored.revision <= own.base.revision) return
    // Whoever types keeps their caret; it comes in once they pause elsewhere, or save.
    if (isTyping()) return
    take(stored, own.isDirty ? merge(own.base.body, own.typed, stored.body) : stored.body)
  }, [stored, isSaving, take])
  useEffect(() => {
    if (!isBehind) return
    // The last letters reach the sections when their editor is left.
    const afterLetters = () => setTimeout(catchUp)
    afterLetters()
    addEventListener('focusout', afterLetters)
    return () => removeEventListener('focusout', afterLetters)
  }, [isBehind, catchUp])

  /** Stores what was typed, together with what others have stored since. */
  const save = () =>
    write({
      run: async () => {
        setSaving(true)
        try {
          // The last letters reach the sections when their editor is left.
          if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
          await new Promise((done) => setTimeout(done))
          const started = latest.current.typed
          let own = started
          let { revision, body } = latest.current.base
          for (;;) {
            const [answer] = await callDatabase('save_patternly_text', {
              p_template_id: templateId,
              p_revision: revision,
              p_body: own as never,
            })
            revision = answer!.revision
            if (answer!.is_saved) break
            const theirs = answer!.body as unknown as RichDocument
            own = merge(body, own, theirs)
            body = theirs
          }
          const now = latest.current.typed
          const saved = { revision, body: own }
          holdAnswer(templateText(templateId), saved)
          take(saved, same(now, started) ? own : merge(started, now, own))
        } finally {
          setSaving(false)
        }
      },
      changes: ['patternly_templates'],
      success: 'Template saved',
      failure: 'The template wasn’t saved. Your words are kept on this device.',
    })

  return {
    sections,
    setSections,
    typed,
    isDirty,
    isBehind,
    isSaving,
    /** Whether it began with what was left unsaved before. */
    hasDraft: Boolean(draft) && isDirty,
    save,
    discard: () => take(stored, stored.body),
    /** In place of all that is typed, as when an older version comes back. */
    replace: (body: RichDocument) => setSections(docToSections(body)),
  }
}

export type ComposerText = ReturnType<typeof useComposer>
