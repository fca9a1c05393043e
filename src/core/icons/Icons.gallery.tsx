/*
 * Shows the icon display, the two colour pickers and the sortable grid as live specimens, with no
 * data from outside. One colour state feeds both pickers, so a change in either shows in the
 * other. A second state holds the order of the grid: a drag or key move reports two positions,
 * moved makes the new list from them, and the grid is drawn again from that list.
 */
import { useState } from 'react'
import { AdvancedColorPicker } from '#core/ui/AdvancedColorPicker.tsx'
import { Button } from '#core/ui/Button.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import { SortableGrid } from '#core/ui/SortableGrid.tsx'
import { IconDisplay } from './IconDisplay.tsx'
import { iconStyles } from './iconNames.ts'
import { moved } from './iconPreferences.ts'

/**
 * These cover the forms that an icon's value can take, among them a name alone, a name with one
 * colour, a name with two, a word without a collection, and an emoji. They also serve as React
 * keys within a row, so they must differ from each other.
 */
const values = [
  'mdi:home',
  'ph:rocket|#db2777',
  'solar:star-bold-duotone|#2f55b7|#f59e0b',
  'folder',
  '🚀',
  '',
]

export default function Icons() {
  const [color, setColor] = useState('#2f55b7')
  const [order, setOrder] = useState(['ph:cat', 'ph:dog', 'ph:bird', 'ph:fish'])
  return (
    <>
      <Specimen title="IconDisplay: whatever somebody chose, in every style">
        {iconStyles.map((style) => (
          <div key={style} className="flex items-center gap-2 rounded-md border p-2">
            {values.map((icon) => (
              <IconDisplay key={icon} icon={icon} size="md" styleOverride={style} />
            ))}
            {style}
          </div>
        ))}
      </Specimen>
      <Specimen title="ColorPalette: a few colours, or any other">
        <ColorPalette
          label="Colour"
          value={color}
          onChange={setColor}
          presets={['#2f55b7', '#15803d']}
        />
      </Specimen>
      <Specimen title="AdvancedColorPicker, for a popover">
        <AdvancedColorPicker value={color} onChange={setColor} />
      </Specimen>
      <Specimen title="SortableGrid: by pointer, or with Space and the arrows">
        <SortableGrid
          items={order}
          onReorder={(from, to) => setOrder(moved(order, from, to))}
          className="flex gap-2"
        >
          {(icon, handle) => (
            <Button {...handle} variant="outline" size="icon" aria-label={icon}>
              <IconDisplay icon={icon} />
            </Button>
          )}
        </SortableGrid>
      </Specimen>
    </>
  )
}
