/*
 * Shows the blocks of an email as sortable cards and lets them be edited, doubled, removed and
 * added to. The caller owns the list: each action builds a new array and hands it to onChange,
 * leaving the old one untouched. Blocks from the menu and from the snippet picker both go through
 * add and land at the end. BlockFields edits the content of a block, and replace puts the result
 * back in the same place.
 */
import { Copy, Plus, Puzzle, Trash } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { blockTypes, type EmailBlock } from '#lib/marketing/emailBlocks.ts'
import { SnippetPicker } from '../content/SnippetPicker.tsx'
import { BlockFields } from './BlockFields.tsx'

interface BlockListProps {
  workspaceId: string
  blocks: EmailBlock[]
  onChange: (blocks: EmailBlock[]) => void
}

/**
 * Falls back to the type itself, so a stored block whose type is not in blockTypes still has a
 * heading and a name in the sortable list.
 */
const labelOf = (type: string) => blockTypes.find((known) => known.type === type)?.label ?? type

/** The pieces of a newsletter from the top, to write, move, double and take away. */
export function BlockList({ workspaceId, blocks, onChange }: BlockListProps) {
  const [isPicking, setPicking] = useState(false)
  // The id is new because the sortable list and replace tell blocks apart by it. Copying the
  // content keeps the block from sharing that object with its entry in blockTypes or the snippet.
  // The copy is shallow, so nested lists and objects are still shared and have to be replaced,
  // never changed in place.
  const add = (type: string, content: object) =>
    onChange([...blocks, { id: crypto.randomUUID(), type, content: { ...content } }])
  // Finds the block by id and keeps its position; the others pass through as the same objects. Two
  // blocks with one id would both be overwritten, which is why a duplicate needs an id of its own.
  const replace = (changed: EmailBlock) =>
    onChange(blocks.map((block) => (block.id === changed.id ? changed : block)))

  // Duplicate puts the copy right behind its source: doubling A in [A, B] gives [A, copy of A, B].
  // Both it and Remove compare the objects themselves, not their ids.
  return (
    <section aria-label="Content" className="flex flex-col gap-3">
      <SortableList
        items={blocks}
        itemId={({ id }) => id}
        itemName={({ type }) => labelOf(type)}
        onReorder={onChange}
        className="gap-2"
      >
        {(block, handle) => (
          <Card className="flex gap-2 p-3">
            {handle}
            <div className="min-w-0 flex-1">
              <div className="mb-2 flex items-center justify-between">
                <span className="font-medium text-muted-foreground text-xs">
                  {labelOf(block.type)}
                </span>
                <span>
                  <IconButton
                    icon={Copy}
                    label="Duplicate"
                    variant="ghost"
                    size="icon-sm"
                    onClick={() =>
                      onChange(
                        blocks.flatMap((each) =>
                          each === block ? [each, { ...each, id: crypto.randomUUID() }] : each,
                        ),
                      )
                    }
                  />
                  <IconButton
                    icon={Trash}
                    label="Remove"
                    variant="ghost"
                    size="icon-sm"
                    onClick={() => onChange(blocks.filter((each) => each !== block))}
                  />
                </span>
              </div>
              <BlockFields
                workspaceId={workspaceId}
                block={block}
                onChange={(content) => replace({ ...block, content })}
              />
            </div>
          </Card>
        )}
      </SortableList>
      <div className="flex gap-2">
        <DropdownMenu
          trigger={
            <Button variant="outline">
              <Plus aria-hidden /> Add a block
            </Button>
          }
        >
          {blockTypes.map(({ type, label, content }) => (
            <MenuItem key={type} onClick={() => add(type, content)}>
              {label}
            </MenuItem>
          ))}
        </DropdownMenu>
        <Button variant="outline" onClick={() => setPicking(true)}>
          <Puzzle aria-hidden /> Snippets
        </Button>
      </div>
      {isPicking && (
        <SnippetPicker
          workspaceId={workspaceId}
          onPick={({ type, content }) => {
            // The picker closes after one choice, so each opening adds a single snippet.
            add(type, content)
            setPicking(false)
          }}
          onClose={() => setPicking(false)}
        />
      )}
    </section>
  )
}
