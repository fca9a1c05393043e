import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { Check, ChevronDown } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { ToolbarButton } from './Toolbar.tsx'

interface FontChoice {
  id: string
  label: string
  /** Absent for the text's own. */
  value?: string
}

export const fontFamilies: readonly FontChoice[] = [
  { id: 'default', label: 'Default' },
  { id: 'arial', label: 'Arial', value: 'Arial, Helvetica, sans-serif' },
  { id: 'verdana', label: 'Verdana', value: 'Verdana, Geneva, sans-serif' },
  { id: 'georgia', label: 'Georgia', value: 'Georgia, serif' },
  { id: 'times', label: 'Times', value: '"Times New Roman", Times, serif' },
  { id: 'garamond', label: 'Garamond', value: 'Garamond, "EB Garamond", serif' },
  { id: 'courier', label: 'Courier', value: '"Courier New", Courier, monospace' },
  { id: 'mono', label: 'IBM Plex Mono', value: '"IBM Plex Mono", monospace' },
]
const sizes = [10, 11, 12, 14, 16, 18, 20, 24, 28, 32, 40, 48]
export const fontSizes: readonly FontChoice[] = [
  { id: 'default', label: 'Size' },
  ...sizes.map((size) => ({ id: String(size), label: String(size), value: `${size}px` })),
]

interface FontPickerProps {
  editor: Editor
  open?: boolean
  onOpenChange?: (open: boolean) => void
}

interface PickerProps extends FontPickerProps {
  attribute: 'fontFamily' | 'fontSize'
  choices: readonly FontChoice[]
  title: string
  label: string
  className: string
}

function Picker({ editor, attribute, choices, title, label, className, ...menu }: PickerProps) {
  const isFont = attribute === 'fontFamily'
  const value = useEditorState({
    editor,
    selector: () => editor.getAttributes('textStyle')[attribute] as string | undefined,
  })
  const current = choices.find((choice) => choice.value === value) ?? choices[0]!
  const choose = (chosen: FontChoice) => {
    const chain = editor.chain().focus()
    if (chosen.value) chain.setMark('textStyle', { [attribute]: chosen.value }).run()
    else
      chain
        .setMark('textStyle', { [attribute]: null })
        .removeEmptyTextStyle()
        .run()
  }
  return (
    <DropdownMenu
      {...menu}
      className={isFont ? 'max-h-[70vh]' : 'max-h-[60vh] min-w-24'}
      trigger={
        <ToolbarButton
          title={title}
          aria-label={label}
          className={cn('justify-between px-2', className)}
        >
          <span className="truncate" style={isFont ? { fontFamily: current.value } : undefined}>
            {current.label}
          </span>
          <ChevronDown aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
        </ToolbarButton>
      }
    >
      {choices.map((choice) => (
        <MenuItem key={choice.id} onClick={() => choose(choice)}>
          <span className="flex items-center gap-4">
            <span
              className="min-w-0 flex-1 truncate"
              style={isFont ? { fontFamily: choice.value } : undefined}
            >
              {choice.id === 'default' ? 'Default' : choice.label}
            </span>
            {choice === current && <Check aria-label="Current" className="text-primary" />}
          </span>
        </MenuItem>
      ))}
    </DropdownMenu>
  )
}

/** The typeface of the selected words. */
export const FontFamilyPicker = (props: FontPickerProps) => (
  <Picker
    {...props}
    attribute="fontFamily"
    choices={fontFamilies}
    title="Font"
    label="Font family"
    className="w-32"
  />
)

/** Their size. */
export const FontSizePicker = (props: FontPickerProps) => (
  <Picker
    {...props}
    attribute="fontSize"
    choices={fontSizes}
    title="Font size"
    label="Font size"
    className="w-18"
  />
)
