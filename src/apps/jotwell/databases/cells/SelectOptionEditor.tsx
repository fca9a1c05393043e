import { ArrowLeft, Check, Trash2 } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { SelectOption } from '#lib/databases/model.ts'
import { shadeOf, TAG_COLORS } from '../../pages/tags/tagColors.ts'

interface SelectOptionEditorProps {
  option: SelectOption
  onUpdate: (option: SelectOption) => void
  onDelete: (id: string) => void
  onClose: () => void
}

/** The name and colour of one option, in place of the list of them all. */
export function SelectOptionEditor({
  option,
  onUpdate,
  onDelete,
  onClose,
}: SelectOptionEditorProps) {
  const remove = async () => {
    const agreed = await confirm({
      title: 'Delete option',
      description: `Are you sure you want to delete "${option.name}"? This will remove it from all rows that use this option.`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) onDelete(option.id)
  }
  return (
    <div className="flex w-56 flex-col gap-2">
      <div className="flex gap-1">
        <IconButton icon={ArrowLeft} label="Back" onClick={onClose} />
        <Input
          autoFocus
          aria-label="Name"
          defaultValue={option.name}
          onBlur={({ target }) => {
            const name = target.value.trim()
            if (name && name !== option.name) onUpdate({ ...option, name })
            else target.value = option.name
          }}
          onKeyDown={(event) => {
            if (event.key === 'Enter') event.currentTarget.blur()
          }}
          className="min-w-0 flex-1"
        />
      </div>
      <fieldset aria-label="Color" className="flex flex-wrap gap-1 px-1">
        {TAG_COLORS.map((color) => (
          <button
            key={color}
            type="button"
            title={color}
            aria-label={color}
            aria-pressed={color === option.color}
            onClick={() => onUpdate({ ...option, color })}
            style={{ background: shadeOf(color) }}
            className="flex size-5 items-center justify-center rounded-full text-white"
          >
            {color === option.color && <Check aria-hidden className="size-3" />}
          </button>
        ))}
      </fieldset>
      <Button variant="ghost" size="sm" onClick={remove} className="justify-start text-destructive">
        <Trash2 aria-hidden /> Delete option
      </Button>
    </div>
  )
}
