/*
 * Shows the answer fields side by side with working state, so they can be tried without a form or
 * a server. The fields hold no answers themselves; the state here plays the part of the parent,
 * passing values down and taking changes back. Some specimens share a state on purpose or by
 * effect, so a change in one shows in the other.
 */
import { useState } from 'react'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import type { PhoneValue } from '#lib/phone/phone.ts'
import { ChoiceList } from './ChoiceList.tsx'
import { FileAnswer } from './FileAnswer.tsx'
import { MatrixChoice } from './MatrixChoice.tsx'
import { PhoneInput } from './PhoneInput.tsx'
import { PictureChoices } from './PictureChoices.tsx'
import { PointScale } from './PointScale.tsx'
import { RankingList } from './RankingList.tsx'
import { SignaturePad, type Stroke } from './SignaturePad.tsx'

/**
 * The names serve as ids too, so they have to differ from each other.
 */
const kites = ['Delta', 'Parafoil', 'Stunt kite'].map((name) => ({ id: name, label: name }))
const wide = 'block max-w-lg'

/** The fields in which people outside answer: for thumbs, in the colours of whatever they stand in. */
export default function QuestionsGallery() {
  // Shared by ChoiceList and PictureChoices: a kite toggled in one is marked in the other.
  const [chosen, setChosen] = useState(['Delta'])
  // Shared by both scales, though their ranges differ. A 7 chosen among the numbers fills all five
  // stars, as each is at most 7, while a 0 fills none.
  const [point, setPoint] = useState<number>()
  // Starts with the second column in the first row, which is "Fair" for "Price".
  const [matrix, setMatrix] = useState<Record<string, unknown>>({ 0: 1 })
  // Ids alone; the choices are built from them again at each drawing, so a new order is shown at
  // once.
  const [order, setOrder] = useState(kites.map(({ id }) => id))
  const [phone, setPhone] = useState<PhoneValue>()
  const [strokes, setStrokes] = useState<readonly Stroke[]>([])
  // Only the name of the file is kept; the file itself goes nowhere.
  const [name, setName] = useState<string>()
  // With Delta chosen, toggling Parafoil gives Delta and Parafoil; toggling Delta then leaves
  // Parafoil.
  const toggle = (id: string) =>
    setChosen(chosen.includes(id) ? chosen.filter((each) => each !== id) : [...chosen, id])
  return (
    <>
      <Specimen title="ChoiceList: one of several, or any number" className={wide}>
        <ChoiceList label="Kites" choices={kites} chosen={chosen} onToggle={toggle} isMultiple />
      </Specimen>
      <Specimen title="PictureChoices" className={wide}>
        <PictureChoices label="Kites" choices={kites} chosen={chosen} onToggle={toggle} />
      </Specimen>
      <Specimen title="PointScale: numbers or stars" className={wide}>
        <PointScale
          label="How likely?"
          points={[0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10]}
          value={point}
          onChoose={setPoint}
          ends={['Not likely', 'Very likely']}
        />
        <PointScale
          label="How good?"
          points={[1, 2, 3, 4, 5]}
          value={point}
          onChoose={setPoint}
          look="stars"
        />
      </Specimen>
      <Specimen title="MatrixChoice" className={wide}>
        <MatrixChoice
          label="How content are you?"
          rows={['Price', 'Quality']}
          columns={['Poor', 'Fair', 'Good']}
          value={matrix}
          onChange={setMatrix}
        />
      </Specimen>
      <Specimen title="RankingList" className={wide}>
        <RankingList
          label="What matters most?"
          choices={order.map((id) => ({ id, label: id }))}
          onReorder={setOrder}
        />
      </Specimen>
      <Specimen title="PhoneInput" className={wide}>
        <PhoneInput label="Phone" value={phone} onChange={setPhone} defaultCountry="DE" />
      </Specimen>
      <Specimen title="SignaturePad" className={wide}>
        <SignaturePad value={strokes} onChange={setStrokes} />
      </Specimen>
      <Specimen title="FileAnswer: a file that is on its way at once" className={wide}>
        <FileAnswer
          label="Your CV"
          name={name}
          types={['.pdf']}
          mostMB={10}
          onFile={async (file) => setName(file.name)}
        />
      </Specimen>
    </>
  )
}
