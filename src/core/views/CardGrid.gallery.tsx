/*
 * Shows the card grid with several hundred made-up rooms, enough that most lie out of view and
 * have to be scrolled to. The order lives in state: a moved room is taken out first and then put
 * in at the index the grid reports.
 */
import { useState } from 'react'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import { CardGrid } from './CardGrid.tsx'
import { CardTitle } from './CardTitle.tsx'

const names = ['Harbour office', 'Workshop', 'Reading room', 'Canteen', 'Boat house', 'Archive']
/**
 * The names repeat with a rising number: index 7 gives "Workshop 2", with 4 + 49 % 40 = 13 seats.
 * The id comes from the first position and stays with the room when it moves.
 */
const first = Array.from({ length: 600 }, (_, index) => ({
  id: String(index),
  name: `${names[index % names.length]} ${Math.floor(index / names.length) + 1}`,
  seats: 4 + ((index * 7) % 40),
}))

/** Rooms in an order that is kept as long as the page is open. */
function SampleGrid() {
  const [rooms, setRooms] = useState(first)
  return (
    <CardGrid
      label="Rooms"
      className="h-72"
      itemClass="rounded-lg border bg-card"
      items={rooms}
      itemId={({ id }) => id}
      itemName={({ name }) => name}
      minWidth={180}
      itemHeight={64}
      renderItem={({ name, seats }) => (
        <div className="p-3">
          <CardTitle className="block font-medium">{name}</CardTitle>
          <div className="text-muted-foreground text-xs">{seats} seats</div>
        </div>
      )}
      onOpen={() => {}}
      onReorder={(moved, index) =>
        setRooms(rooms.filter(({ id }) => id !== moved.id).toSpliced(index, 0, moved))
      }
    />
  )
}

export default function CardGridGallery() {
  return (
    <Specimen
      title="For things that people know by their looks, or a plain list of them, in an order of their own."
      className="block"
    >
      <SampleGrid />
    </Specimen>
  )
}
