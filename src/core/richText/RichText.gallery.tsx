import type { Editor } from '@tiptap/core'
import { Download, PenTool, Printer, SpellCheck, UserRound } from 'lucide-react'
import { useState } from 'react'
import { printPaper } from '#core/papers/printPaper.ts'
import { savePaper } from '#core/papers/savePaper.ts'
import { Button } from '#core/ui/Button.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { docText } from '#lib/richText/docText.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { toPaper } from '#lib/richText/toPaper.ts'
import { FontFamilyPicker, FontSizePicker } from './FontPickers.tsx'
import type { TextKit } from './kit.ts'
import { RichText } from './RichText.tsx'
import { RichTextEditor } from './RichTextEditor.tsx'
import { agreementOf, arabic, foreign, long } from './sampleTexts.ts'
import { type FieldTemplate, formFieldData, insertFormField } from './signing/formFieldDrop.ts'
import { textField } from './textField.ts'
import { showWritingIssues } from './writingIssues.ts'
import { writingNodes } from './writingNodes.ts'

const samples = { agreement: agreementOf(1), arabic, long, foreign }

/** An app keeps the file and gives its address; here the picture stands in the text itself. */
const readPicture = (file: File) =>
  new Promise<{ src: string; alt: string }>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve({ src: String(reader.result), alt: file.name })
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })

const wordsOf = ({ type, attrs }: RichNode) => (type === 'party' ? String(attrs?.name) : undefined)

/** What an app adds: here a field for the recipient, in the slash menu. */
const kit: TextKit = {
  nodes: [
    ...writingNodes,
    textField({
      name: 'party',
      attributes: { name: 'Recipient' },
      labelOf: ({ name }) => String(name),
      wordsOf: ({ name }) => String(name),
    }),
  ],
  slashItems: [
    {
      label: 'Recipient',
      icon: UserRound,
      words: 'field name',
      run: (editor) => editor.chain().focus().insertContent({ type: 'party' }).run(),
    },
  ],
  toolbarItems: [[FontFamilyPicker, FontSizePicker]],
}

const signature: FieldTemplate = {
  fieldType: 'signature',
  label: 'Signature',
  required: true,
  recipientColor: '#0d9488',
}

/** Marks a few words as a checker would. */
function check(editor: Editor) {
  const { text } = docText(editor.getJSON())
  const found = ['agreement', 'Company', 'shares'].flatMap((original, i) => {
    const startIndex = text.indexOf(original)
    const type = ['spelling', 'grammar', 'style'][i]!
    const endIndex = startIndex + original.length
    return startIndex < 0 ? [] : { id: original, type, original, startIndex, endIndex }
  })
  showWritingIssues(editor, found)
}

/** For whatever people write at length: `RichTextEditor` to write, `RichText` to read. */
export default function RichTextGallery() {
  const [name, setName] = useState<keyof typeof samples>('agreement')
  const [content, setContent] = useState(samples.agreement)
  const [look, setLook] = useState<'write' | 'page' | 'read'>('write')
  const [editor, setEditor] = useState<Editor>()
  const paper = () => toPaper(content, { title: 'Agreement', size: 'letter', wordsOf })
  return (
    <div className="mx-auto max-w-3xl space-y-3">
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedControl
          label="Text"
          options={[
            { value: 'agreement', label: 'Agreement' },
            { value: 'arabic', label: 'Arabic' },
            { value: 'long', label: '5,000 blocks' },
            { value: 'foreign', label: 'Unknown part' },
          ]}
          value={name}
          onValueChange={(chosen) => {
            setName(chosen)
            setContent(samples[chosen])
          }}
        />
        <SegmentedControl
          label="Look"
          options={[
            { value: 'write', label: 'Field' },
            { value: 'page', label: 'Page' },
            { value: 'read', label: 'Reader' },
          ]}
          value={look}
          onValueChange={setLook}
        />
        <span className="flex-1" />
        <Button
          variant="outline"
          draggable
          onDragStart={(event) =>
            event.dataTransfer.setData(formFieldData, JSON.stringify(signature))
          }
        >
          <PenTool /> Drag into the text
        </Button>
        <Button variant="outline" onClick={() => editor && check(editor)}>
          <SpellCheck /> Check
        </Button>
        <Button variant="outline" onClick={() => savePaper(paper(), 'pdf')}>
          <Download /> PDF
        </Button>
        <Button variant="outline" onClick={() => printPaper(paper())}>
          <Printer /> Print
        </Button>
      </div>
      {look === 'read' ? (
        <RichText content={content} views={{ party: (node) => wordsOf(node) }} />
      ) : (
        <RichTextEditor
          key={`${name} ${look}`}
          label="Agreement"
          placeholder="Write, or press / for more."
          kit={kit}
          content={content}
          onUpdate={setContent}
          addPicture={readPicture}
          onEditorReady={setEditor}
          onFormFieldDrop={(position, field) => editor && insertFormField(editor, position, field)}
          enableDragHandles={look === 'page'}
          isPage={look === 'page'}
          toolbar={look === 'page' ? false : undefined}
        />
      )}
      <p className="text-muted-foreground text-xs tabular-nums">
        {docText(content).text.split(/\s+/).filter(Boolean).length.toLocaleString('en')} words
      </p>
    </div>
  )
}
