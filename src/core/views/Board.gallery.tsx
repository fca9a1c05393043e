import { useState } from 'react'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import { Board } from './Board.tsx'
import { CardTitle } from './CardTitle.tsx'

interface Candidate {
  id: string
  name: string
  role: string
  stage: string
}

const stages = ['Applied', 'Interview', 'Offer', 'Hired']
const names = ['Ingrid Moen', 'Tomás Vázquez', 'Amara Okafor', 'Jonas Haugen', 'Freya Lindqvist']
const roles = ['Payroll specialist', 'Backend engineer', 'Office manager, Bergen and Stavanger']

const first: Candidate[] = Array.from({ length: 2400 }, (_, index) => ({
  id: String(index),
  name: names[index % names.length]!,
  role: roles[index % roles.length]!,
  stage: index < 12 ? stages[index % 3]! : 'Applied',
}))

const renderCard = ({ name, role }: Candidate) => (
  <div className="p-2.5">
    <CardTitle className="block font-medium">{name}</CardTitle>
    <div className="text-muted-foreground text-xs">{role}</div>
  </div>
)

/** Candidates that are kept as long as the page is open. */
function SampleBoard() {
  const [people, setPeople] = useState(first)
  const [order, setOrder] = useState(stages)
  return (
    <Board
      label="Candidates"
      columns={order.map((stage) => ({
        id: stage,
        name: stage,
        cards: people.filter((person) => person.stage === stage),
      }))}
      cardId={({ id }) => id}
      cardName={({ name }) => name}
      renderCard={renderCard}
      onOpen={() => {}}
      onMoveCard={(moved, stage, index) => {
        const others = people.filter(({ id }) => id !== moved.id)
        const next = others.filter((person) => person.stage === stage)[index]
        const at = next ? others.indexOf(next) : others.length
        setPeople(others.toSpliced(at, 0, { ...moved, stage }))
      }}
      onMoveColumn={(stage, index) =>
        setOrder(order.filter((each) => each !== stage).toSpliced(index, 0, stage))
      }
    />
  )
}

export default function BoardGallery() {
  return (
    <Specimen
      title="For things that pass through stages, when what matters is how many stand where."
      className="block"
    >
      <SampleBoard />
    </Specimen>
  )
}
