import { Ellipsis, Send, Trash2, UsersRound } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import {
  type FieldTemplate,
  formFieldData,
  insertFormField,
} from '#core/richText/signing/formFieldDrop.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import { type FieldConfig, fieldCategories, usualConfig } from './fieldCategories.ts'
import { PanelMenuButton } from './PanelMenuButton.tsx'
import { changeFields, usePlacedFields } from './placedFields.ts'
import { RecipientChips } from './RecipientChips.tsx'
import { SigningFieldCategory } from './SigningFieldCategory.tsx'
import { useDocumentRecipients } from './useDocumentRecipients.ts'

/** Long enough for the second click of a double one. */
const doubleClick = 220

/** The fields that signers fill, to be dragged into the text or put at the cursor. */
export default function FieldsPanel() {
  const { document, editor, isEditable } = useOpenDocument()
  const ui = useScrivanaOverlayContext()
  const { recipients } = useDocumentRecipients(document.id)
  const placed = usePlacedFields(editor)
  const [selectedId, setSelectedId] = useState<string>()
  const [expandedField, setExpandedField] = useState<string>()
  const [fieldConfig, setFieldConfig] = useState<FieldConfig>(usualConfig(''))
  const [isMenuOpen, setMenuOpen] = useState(false)
  const click = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(click.current), [])

  const signers = recipients.filter(({ role }) => role === 'signer' || !role)
  const recipient = signers.find(({ id }) => id === selectedId) ?? signers[0]
  const known = new Set(recipients.map(({ id }) => id))
  const ownerless = placed.filter(({ recipientId }) => !known.has(recipientId)).length
  const own = placed.filter(({ recipientId }) => !recipient || recipientId === recipient.id)
  const fieldCounts: Record<string, number> = {}
  for (const { type } of own) fieldCounts[type] = (fieldCounts[type] ?? 0) + 1

  const template = (fieldType: string, label: string, config = usualConfig(fieldType)) =>
    ({
      fieldType,
      label,
      required: config.required,
      placeholder: config.placeholder,
      options: config.options,
      ...(recipient && { recipientId: recipient.id, recipientColor: recipient.color }),
    }) satisfies FieldTemplate
  const insert = (type: string, label: string, config?: FieldConfig) => {
    if (!editor) return
    insertFormField(editor, editor.state.selection.to, template(type, label, config))
    setExpandedField(undefined)
  }
  const expand = (type: string) => {
    setFieldConfig(usualConfig(type))
    setExpandedField(type)
  }
  const fromMenu = (action: () => void) => () => {
    setMenuOpen(false)
    action()
  }

  return (
    <div className="flex flex-col gap-4">
      <div className="flex items-start gap-1">
        <div className="min-w-0 flex-1">
          <RecipientChips
            recipients={signers}
            selectedId={recipient?.id}
            onSelect={setSelectedId}
            onManage={() => ui.setRecipientsOpen(true)}
          />
        </div>
        <Popover
          open={isMenuOpen}
          onOpenChange={setMenuOpen}
          align="end"
          className="w-56 p-1"
          trigger={<IconButton icon={Ellipsis} size="icon-sm" label="More" />}
        >
          <PanelMenuButton
            icon={UsersRound}
            label="Manage recipients"
            onClick={fromMenu(() => ui.setRecipientsOpen(true))}
          />
          <PanelMenuButton
            icon={Send}
            label="Send for signature"
            onClick={fromMenu(() => ui.setSendDialogOpen(true))}
          />
          {editor && isEditable && placed.length > 0 && (
            <PanelMenuButton
              destructive
              icon={Trash2}
              label="Remove all fields"
              onClick={fromMenu(() => changeFields(editor, () => true, 'remove'))}
            />
          )}
        </Popover>
      </div>
      {editor && isEditable && recipient && ownerless > 0 && (
        <Notice tone="warning">
          {ownerless === 1 ? 'One field has' : `${ownerless} fields have`} no signer.{' '}
          <button
            type="button"
            className="font-medium text-primary hover:underline"
            onClick={() =>
              changeFields(editor, ({ recipientId }) => !known.has(recipientId as string), {
                recipientId: recipient.id,
                recipientColor: recipient.color,
              })
            }
          >
            Give to {recipient.name.split(' ')[0]}
          </button>
        </Notice>
      )}
      {!isEditable && <Notice>Fields can be placed while the document is open for editing.</Notice>}
      <fieldset disabled={!isEditable} className="flex flex-col gap-4 disabled:opacity-50">
        {fieldCategories.map((category) => (
          <SigningFieldCategory
            key={category.title}
            category={category}
            fieldCounts={fieldCounts}
            recipientColor={recipient?.color}
            expandedField={expandedField}
            fieldConfig={fieldConfig}
            onConfigChange={setFieldConfig}
            onSingleClick={(type) => {
              clearTimeout(click.current)
              click.current = setTimeout(() => expand(type), doubleClick)
            }}
            onDoubleClick={(type, label) => {
              clearTimeout(click.current)
              insert(type, label)
            }}
            onInsert={insert}
            onDragStart={({ dataTransfer }, type, label) => {
              dataTransfer.effectAllowed = 'copy'
              dataTransfer.setData(formFieldData, JSON.stringify(template(type, label)))
            }}
            onCollapse={() => setExpandedField(undefined)}
          />
        ))}
      </fieldset>
      <p className="text-muted-foreground text-xs">
        Drag a field into the text. A click sets it up first, a double click puts it at the cursor.
      </p>
    </div>
  )
}
