import type { Editor } from '@tiptap/core'
import { Heading1, Heading2, Heading3, SeparatorHorizontal } from 'lucide-react'
import { createContext, useContext } from 'react'
import * as actions from '#core/richText/actions.ts'
import type { TextKit } from '#core/richText/kit.ts'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { InsertFieldMenu } from '#core/templates/InsertFieldMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import type { VariableRegistry } from '#lib/templates/variable.ts'
import './studioPage.css'
import { variableNode } from '#core/templates/variableNode.ts'

/** What every output of the studio can hold. */
const kit: TextKit = {
  nodes: [variableNode],
  without: [
    'code',
    'codeBlock',
    'fontFamily',
    'fontSize',
    'highlight',
    'image',
    'table',
    'tableCell',
    'tableHeader',
    'tableRow',
    'taskItem',
    'taskList',
    'textStyle',
  ],
}

const FieldsContext = createContext<VariableRegistry>({})

const InsertField = ({ editor }: { editor: Editor }) => (
  <InsertFieldMenu editor={editor} registry={useContext(FieldsContext)} />
)

const toolbar = [
  [actions.undo, { ...actions.redo, shortcut: '⌘Y' }],
  [actions.bold, actions.italic, actions.underline, actions.clearFormatting],
  [
    { ...actions.heading1, label: 'Title', icon: Heading1 },
    { ...actions.heading2, label: 'Heading', icon: Heading2 },
    { ...actions.heading3, label: 'Subheading', icon: Heading3 },
  ],
  actions.alignments,
  [
    { ...actions.bulletList, label: 'Bullet list' },
    actions.orderedList,
    actions.quote,
    { ...actions.horizontalRule, label: 'Page break', icon: SeparatorHorizontal },
  ],
  [InsertField],
]

interface StudioEditorProps {
  value: RichDocument
  onChange: (document: RichDocument) => void
  registry: VariableRegistry
  editable?: boolean
  placeholder?: string
  className?: string
  onEditorReady?: (editor: Editor) => void
}

/** The text of an agreement on a sheet of paper, with its fields in it. */
export function StudioEditor({
  value,
  onChange,
  registry,
  placeholder = 'Draft your document…',
  className,
  ...props
}: StudioEditorProps) {
  return (
    <FieldsContext value={registry}>
      <RichTextEditor
        {...props}
        label="Agreement text"
        content={value}
        onUpdate={onChange}
        kit={kit}
        toolbar={toolbar}
        placeholder={placeholder}
        isPage
        className={cn('studio-page', className)}
      />
    </FieldsContext>
  )
}
