import { Plus, SearchX, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { blockDescriptions } from '#core/blockLibrary/blockCatalogue.ts'
import { type BlockSection, getSectionBlocks } from '#core/blockLibrary/blockConfig.ts'
import { useBlockConfig } from '#core/blockLibrary/useBlockConfig.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuCheckItem } from '#core/ui/Menu.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { toast } from '#core/ui/toast.tsx'
import { SectionDialog } from '../sections/SectionDialog.tsx'
import { SectionRow } from '../sections/SectionRow.tsx'
import { BlockRow } from './BlockRow.tsx'
import { BulkActionBar } from './BulkActionBar.tsx'
import { FavoritesStrip } from './FavoritesStrip.tsx'
import { ShortcutsDialog } from './ShortcutsDialog.tsx'

const displays = [
  ['showDescriptions', 'Descriptions'],
  ['showKeyboardShortcuts', 'Keyboard shortcuts'],
  ['compactMode', 'Compact'],
] as const

/** The library: its sections, and the blocks of the one that is chosen. */
export default function CuberaContent() {
  const { config, sections, ...library } = useBlockConfig()
  const [sectionId, setSectionId] = useState(sections[0]!.id)
  const [query, setQuery] = useState('')
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const [openBlock, setOpenBlock] = useState<string>()
  const [edited, setEdited] = useState<BlockSection | 'new'>()

  const active = sections.find(({ id }) => id === sectionId) ?? sections[0]!
  const sought = query.trim().toLowerCase()
  const shown = sought
    ? sections
        .flatMap(({ id }) => getSectionBlocks(config, id))
        .filter(({ id, label, options }) =>
          `${label} ${blockDescriptions[id] ?? ''} ${options.words ?? ''}`
            .toLowerCase()
            .includes(sought),
        )
    : getSectionBlocks(config, active.id)
  const chosen = [...selected]
  const then = (act: () => void) => () => {
    act()
    setSelected(new Set())
  }
  const togglePin = (id: string) => {
    if (config.pinnedBlocks.includes(id)) library.unpinBlock(id)
    else if (!library.pinBlock(id)) {
      toast.info(`There is room for ${config.maxPinnedBlocks} favorites. Unpin one first.`)
    }
  }

  return (
    // Without room for both, the sections stand above the blocks.
    <div className="@container flex min-h-0 flex-1">
      <div className="flex min-h-0 min-w-0 flex-1 @max-2xl:flex-col">
        <nav
          aria-label="Sections of blocks"
          className="flex w-64 shrink-0 flex-col overflow-y-auto border-r p-3 @max-2xl:max-h-44 @max-2xl:w-full @max-2xl:border-r-0 @max-2xl:border-b"
        >
          <div className="mb-1 flex h-7 items-center justify-between pl-1">
            <h2 className="font-medium text-muted-foreground text-xs">Sections</h2>
            <IconButton
              icon={Plus}
              size="icon-sm"
              label="New section"
              onClick={() => setEdited('new')}
            />
          </div>
          <SortableList
            items={sections}
            itemId={({ id }) => id}
            itemName={({ label }) => label}
            onReorder={library.reorderSections}
            className="gap-0.5"
          >
            {(section, handle) => {
              const blocks = getSectionBlocks(config, section.id)
              return (
                <SectionRow
                  section={section}
                  handle={handle}
                  isActive={!sought && section.id === active.id}
                  blockCount={blocks.length}
                  enabledCount={blocks.filter(({ enabled }) => enabled).length}
                  onSelect={() => {
                    setSectionId(section.id)
                    setQuery('')
                  }}
                  onToggleCollapse={() =>
                    library.updateSection(section.id, { collapsed: !section.collapsed })
                  }
                  onEdit={() => setEdited(section)}
                  onDelete={() => {
                    library.deleteSection(section.id)
                    toast.success(
                      `“${section.label}” deleted. Its blocks are back where they were.`,
                    )
                  }}
                  onEnableAll={() => library.setSectionEnabled(section.id, true)}
                  onDisableAll={() => library.setSectionEnabled(section.id, false)}
                />
              )
            }}
          </SortableList>
        </nav>
        <div className="min-h-0 min-w-0 flex-1 overflow-y-auto p-4">
          <div className="mx-auto flex min-h-full max-w-4xl flex-col gap-4">
            <div className="flex items-center gap-2">
              <SearchField
                value={query}
                onValueChange={setQuery}
                label="Search blocks"
                className="w-64 min-w-0 shrink"
              />
              <span className="flex-1" />
              <DropdownMenu
                align="end"
                trigger={
                  <Button variant="outline">
                    <SlidersHorizontal aria-hidden /> Display
                  </Button>
                }
              >
                {displays.map(([name, label]) => (
                  <MenuCheckItem
                    key={name}
                    checked={config[name]}
                    onCheckedChange={(isOn) => library.changeDisplay({ [name]: isOn })}
                  >
                    {label}
                  </MenuCheckItem>
                ))}
              </DropdownMenu>
              <ShortcutsDialog
                config={config}
                onClearShortcut={(id) => library.setCustomShortcut(id, undefined)}
              />
            </div>
            <FavoritesStrip
              pinnedBlocks={config.pinnedBlocks.flatMap((id) => config.blocks[id] ?? [])}
              onUnpin={library.unpinBlock}
              onReorder={library.reorderPinned}
            />
            <section aria-label={sought ? 'Found blocks' : active.label}>
              <h2 className="mb-2 font-semibold text-base">{sought ? 'Found' : active.label}</h2>
              {shown.length === 0 ? (
                <EmptyHint
                  icon={SearchX}
                  title={sought ? 'No such block' : 'No blocks here yet'}
                  hint={
                    sought ? 'Try another word.' : 'Select blocks elsewhere and move them here.'
                  }
                />
              ) : (
                <ul className="divide-y overflow-hidden rounded-lg border bg-card">
                  {shown.map((block) => (
                    <BlockRow
                      key={block.id}
                      block={block}
                      config={config}
                      query={query}
                      isSelected={selected.has(block.id)}
                      isOpen={openBlock === block.id}
                      onSelect={(isSelected) => {
                        const next = new Set(selected)
                        if (isSelected) next.add(block.id)
                        else next.delete(block.id)
                        setSelected(next)
                      }}
                      onOpen={() => setOpenBlock(openBlock === block.id ? undefined : block.id)}
                      onEnable={(enabled) => library.setBlocksEnabled([block.id], enabled)}
                      onPin={() => togglePin(block.id)}
                      onUpdateShortcut={(shortcut) => library.setCustomShortcut(block.id, shortcut)}
                      onOptions={(options) => library.setBlockOptions(block.id, options)}
                    />
                  ))}
                </ul>
              )}
            </section>
            <BulkActionBar
              selectedCount={selected.size}
              sections={sections}
              onClearSelection={() => setSelected(new Set())}
              onEnableAll={() => library.setBlocksEnabled(chosen, true)}
              onDisableAll={() => library.setBlocksEnabled(chosen, false)}
              onMoveToSection={(id) => then(() => library.moveBlocks(chosen, id))()}
              onResetToDefaults={then(() => library.resetBlocks(chosen))}
            />
          </div>
        </div>
        {edited && (
          <SectionDialog
            section={edited === 'new' ? undefined : edited}
            onSave={(fields) => {
              if (edited === 'new') setSectionId(library.addSection(fields))
              else library.updateSection(edited.id, fields)
            }}
            onClose={() => setEdited(undefined)}
          />
        )}
      </div>
    </div>
  )
}
