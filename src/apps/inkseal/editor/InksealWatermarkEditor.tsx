import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useDirtyFlag } from '#core/frame/UnsavedChangesGuard.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { WatermarkPreview } from './WatermarkPreview.tsx'
import {
  createWatermark,
  saveWatermarks,
  useWatermarks,
  WATERMARK_POSITIONS,
  WATERMARK_PRESETS,
  WATERMARK_VARIABLES,
  type Watermark,
} from './watermarks.ts'

/** What is laid over an agreement's pages. */
export default function InksealWatermarkEditor({ documentId }: { documentId: string }) {
  const query = useWatermarks(documentId)
  return (
    <QueryView query={query} isEmpty={() => false} failure="The watermarks could not be loaded.">
      {(stored) => <Editor key={documentId} documentId={documentId} stored={stored} />}
    </QueryView>
  )
}

function Editor({ documentId, stored }: { documentId: string; stored: Watermark[] }) {
  const [edited, setEdited] = useState<readonly Watermark[]>()
  const [chosenId, setChosenId] = useState<string>()
  const list = edited ?? stored
  const chosen = list.find(({ id }) => id === chosenId) ?? list[0]
  useDirtyFlag('watermarks', edited !== undefined, 'The watermarks are not saved yet.')

  const add = (given: Partial<Watermark>) => {
    const added = createWatermark(given)
    setEdited([...list, added])
    setChosenId(added.id)
  }
  const set = (values: Partial<Watermark>) =>
    chosen && setEdited(list.map((each) => (each === chosen ? { ...each, ...values } : each)))
  const save = async () => {
    await saveWatermarks(documentId, list, stored)
    setEdited(undefined)
  }

  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center gap-2">
        {list.map((each) => (
          <button
            key={each.id}
            type="button"
            aria-pressed={each === chosen}
            onClick={() => setChosenId(each.id)}
            className={cn(
              'h-7 max-w-40 truncate rounded-md border px-2.5 text-xs',
              each === chosen ? 'border-primary bg-primary-tint font-medium' : 'hover:bg-muted',
              !each.enabled && 'text-muted-foreground line-through',
            )}
          >
            {each.text || 'No text'}
          </button>
        ))}
        <DropdownMenu
          trigger={
            <Button variant="outline" size="sm">
              <Plus aria-hidden /> Add watermark
            </Button>
          }
        >
          {WATERMARK_PRESETS.map(({ label, ...preset }) => (
            <MenuItem key={label} onClick={() => add(preset)}>
              {label}
            </MenuItem>
          ))}
        </DropdownMenu>
        {edited && (
          <Button size="sm" className="ml-auto" onClick={save}>
            Save
          </Button>
        )}
      </div>
      {chosen ? (
        <div className="grid grid-cols-[repeat(auto-fit,minmax(min(100%,14rem),1fr))] items-start gap-5">
          <WatermarkPreview watermark={chosen} />
          <div className="flex flex-col gap-4">
            <Field label="Text">
              <Input value={chosen.text} onValueChange={(text: string) => set({ text })} />
            </Field>
            <div className="flex flex-wrap gap-1.5">
              {WATERMARK_VARIABLES.map(({ variable, label }) => (
                <Button
                  key={variable}
                  variant="outline"
                  size="sm"
                  onClick={() => set({ text: `${chosen.text} ${variable}`.trim() })}
                >
                  {label}
                </Button>
              ))}
            </div>
            <Field label="Position">
              <Select
                aria-label="Position"
                value={chosen.position}
                options={WATERMARK_POSITIONS}
                onValueChange={(position) => set({ position })}
              />
            </Field>
            <Field label="Opacity">
              <Slider
                aria-label="Opacity"
                min={0.05}
                max={1}
                step={0.05}
                format={{ style: 'percent' }}
                value={chosen.opacity}
                onValueChange={(opacity) => set({ opacity })}
              />
            </Field>
            <Field label="Rotation">
              <Slider
                aria-label="Rotation"
                min={-90}
                max={90}
                value={chosen.rotation}
                onValueChange={(rotation) => set({ rotation })}
              />
            </Field>
            <Field label="Size">
              <Slider
                aria-label="Size"
                min={12}
                max={120}
                value={chosen.fontSize}
                onValueChange={(fontSize) => set({ fontSize })}
              />
            </Field>
            <Switch
              label="Shown"
              checked={chosen.enabled}
              onCheckedChange={(enabled) => set({ enabled })}
            />
            <Switch
              label="Gone from the completed copy"
              checked={chosen.autoRemoveOnComplete}
              onCheckedChange={(autoRemoveOnComplete) => set({ autoRemoveOnComplete })}
            />
            <IconButton
              icon={Trash2}
              label="Remove this watermark"
              onClick={() => setEdited(list.filter((each) => each !== chosen))}
            />
          </div>
        </div>
      ) : (
        <p className="text-muted-foreground">
          No watermark yet: the pages look as they were uploaded.
        </p>
      )}
    </div>
  )
}
