/*
 * Opens an article for writing, or only for reading when the user may not edit. ArticleEditor
 * loads the stored text and documentOf brings it into the form the rich text editor takes;
 * ArticleForm then keeps the changes in useEdits until they are saved. Saving first checks whether
 * the article was changed since it was opened, asks before replacing a colleague's text, writes
 * the row, drops the kept edits and leaves, in that order.
 */
import { useQuery } from '@tanstack/react-query'
import type { Editor } from '@tiptap/core'
import { ArrowLeft } from 'lucide-react'
import { type KeyboardEvent, useRef } from 'react'
import type { Json } from '#core/data/client.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { RichText } from '#core/richText/RichText.tsx'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { optionsOf } from '#lib/optionsOf.ts'
import { isObject } from '#lib/read.ts'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { TagField } from '../parts/TagField.tsx'
import { useHelpdesk } from '../records/desk.ts'
import {
  type Article,
  articleTextOf,
  isArticleAsOf,
  useKnowledgeBase,
} from '../records/knowledge.ts'
import { visibilities } from './ArticleCard.tsx'

interface ArticleEditorProps {
  /** Without one, a new article. */
  article?: Article
  onLeave: () => void
}

/** The text of an article as the editor takes it, also of one that came as plain text. */
function documentOf(stored: { document: unknown; content: string | null } | null): RichDocument {
  // A stored document wins; the plain content is read only when there is none.
  if (isObject(stored?.document)) return stored.document as unknown as RichDocument
  // Each line becomes a paragraph: 'a', an empty line and 'b' make three, the middle one without
  // content, because the editor does not accept empty text nodes. With nothing stored the result
  // is a single empty paragraph, which is what a new article starts from.
  const lines = (stored?.content ?? '').split('\n')
  return {
    type: 'doc',
    content: lines.map((text) => ({
      type: 'paragraph',
      ...(text && { content: [{ type: 'text', text }] }),
    })),
  }
}

/**
 * A hook can't be called conditionally, so the query is set up for a new article too, but its
 * result is not used then. QueryView gets a finished result with null data instead, and the form
 * appears without waiting for a load.
 */
export function ArticleEditor({ article, onLeave }: ArticleEditorProps) {
  // The form goes on from what it opens with, so that is never what somebody read earlier.
  const query = useQuery({ ...articleTextOf(article?.id), gcTime: 0 })
  const { canEdit } = useHelpdesk()
  const back = (
    <Button variant="ghost" size="sm" className="-ml-2 w-fit" onClick={onLeave}>
      <ArrowLeft aria-hidden />
      All articles
    </Button>
  )
  return (
    <>
      {back}
      <QueryView
        // What was opened stays, whatever a colleague saves meanwhile.
        query={article ? query : { data: null, error: null, refetch: () => {} }}
        failure="The article could not be loaded."
      >
        {(stored) =>
          canEdit ? (
            <ArticleForm
              article={article}
              text={documentOf(stored)}
              openedAt={stored?.updated_at}
              onLeave={onLeave}
            />
          ) : (
            <article className="max-w-3xl">
              <h2 className="mb-3 font-semibold text-xl">{article?.title}</h2>
              <RichText content={documentOf(stored)} />
            </article>
          )
        }
      </QueryView>
    </>
  )
}

interface ArticleFormProps extends ArticleEditorProps {
  text: RichDocument
  /** When what is edited here had last been changed. */
  openedAt?: string
}

function ArticleForm({ article, text, openedAt, onLeave }: ArticleFormProps) {
  const { categories, createArticle, updateArticle } = useKnowledgeBase()
  // Keeps the document of the first render. documentOf builds a new object each time it converts
  // plain text, and the starting point of the edits should not change with it.
  const opened = useRef(text)
  // Also stays at its first value. If it followed a later load, a colleague's save would look like
  // the state this text started from, and the question before saving would not come.
  const seenAt = useRef(openedAt)
  // Filled once the editor is ready. Until then goOn moves no focus and save stores null as the
  // HTML.
  const editor = useRef<Editor>(undefined)
  // Holds the edits over the values the article came with. An empty changed disables the Save
  // button, while Publish looks only at the title, so a draft can be published without a further
  // edit.
  const { values, changed, edit, discard } = useEdits<{
    title: string
    excerpt: string
    /**
     * Empty text is the choice None in the select, and is saved as null.
     */
    category_id: string
    visibility: string
    tags: string[]
    document: RichDocument
  }>('assistra article', {
    title: article?.title ?? '',
    excerpt: article?.excerpt ?? '',
    category_id: article?.category_id ?? '',
    visibility: article?.visibility ?? 'public',
    tags: article?.tags ?? [],
    document: opened.current,
  })
  // True for a new article as well, since it has no status yet.
  const isDraft = article?.status !== 'published'
  /** Whoever ends a line here goes on writing, and isn't done. */
  const goOn = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms the characters being entered and must not
    // move the focus.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    // Otherwise Enter in the title would submit the form and save.
    event.preventDefault()
    editor.current?.commands.focus()
  }

  // Both buttons end up here. Only publishing adds status and published_at to the row; a plain
  // save sends neither, so it doesn't ask for a change of status.
  const save = async (publishes: boolean) => {
    if (!values.title.trim()) return { title: 'An article needs a title.' }
    // There is nothing to compare for a new article, or when the time of the last change is not
    // known, so the question is skipped then.
    if (article && seenAt.current && !(await isArticleAsOf(article.id, seenAt.current))) {
      const agreed = await confirm({
        title: 'A colleague changed this article meanwhile',
        description: 'Saving puts your text in the place of theirs.',
        confirmLabel: 'Replace their text',
        destructive: true,
      })
      // Refusing ends the save before the write, and the edits stay in the form.
      if (!agreed) return
    }
    // The text is stored in three forms that have to come from the same state: the document for
    // editing, its plain text, and the HTML from the editor.
    const { document } = values
    const row = {
      title: values.title.trim(),
      excerpt: values.excerpt.trim() || null,
      category_id: values.category_id || null,
      visibility: values.visibility,
      tags: values.tags,
      document: document as unknown as Json,
      content: docText(document).text,
      content_html: editor.current?.getHTML() ?? null,
      ...(publishes && { status: 'published', published_at: new Date().toISOString() }),
    }
    // Awaited before the edits are dropped: if the write fails, discard and leaving are not
    // reached, and the text is still there.
    await (article ? updateArticle({ id: article.id, ...row }) : createArticle(row))
    discard()
    // Once nothing is unsaved any more, nobody is asked.
    setTimeout(onLeave)
  }

  return (
    <Form onSubmit={() => save(false)} className="max-w-3xl">
      <Field label="Title" name="title">
        <Input
          autoFocus={!article}
          dir="auto"
          value={values.title}
          onValueChange={(title) => edit({ title })}
          onKeyDown={goOn}
        />
      </Field>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-3">
        <Field label="Category">
          <Select
            value={values.category_id}
            onValueChange={(category_id) => edit({ category_id })}
            options={[
              { value: '', label: 'None' },
              ...categories.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        </Field>
        <Field label="Who reads it">
          <Select
            value={values.visibility}
            onValueChange={(visibility) => edit({ visibility })}
            options={optionsOf(visibilities)}
          />
        </Field>
        <Field label="Tags">
          <TagField value={values.tags} onChange={(tags) => edit({ tags })} onKeyDown={goOn} />
        </Field>
      </div>
      <Field label="In short" help="Stands below the title in lists." optional>
        <Textarea
          dir="auto"
          value={values.excerpt}
          onChange={({ target }) => edit({ excerpt: target.value })}
        />
      </Field>
      <RichTextEditor
        label="Article"
        placeholder="Write the answer…"
        content={values.document}
        onEditorReady={(ready) => {
          editor.current = ready
        }}
        onUpdate={(document) => edit({ document })}
        className="min-h-80"
      />
      <div className="flex gap-2">
        {isDraft && (
          <Button disabled={!values.title.trim()} onClick={() => save(true)}>
            Publish
          </Button>
        )}
        <Button
          type="submit"
          variant={isDraft ? 'outline' : 'default'}
          disabled={changed.length === 0}
        >
          {isDraft ? 'Save as draft' : 'Save'}
        </Button>
      </div>
    </Form>
  )
}
