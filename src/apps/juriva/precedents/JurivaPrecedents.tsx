/*
 * Shows the precedents as a register that a practice area can narrow, and a dialog for the one
 * whose id the frame holds as `detail`. The chosen area is local state and goes into a derived
 * register, while the dialog works with the plain one. Closing it goes back to `precedents`
 * without an id.
 */
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { inArea } from '../parts/inArea.ts'
import { PracticeAreaSelect } from '../parts/PracticeAreaSelect.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { PrecedentCard } from './PrecedentCard.tsx'
import { precedentRegister, precedents } from './precedents.ts'

/** The decisions that the practice goes by. The address can open one of them. */
export default function JurivaPrecedents() {
  const { scopeId, canEdit } = useJuriva()
  const { detail, open } = useFrame()
  const [area, setArea] = useState('')
  // A copy, so the shared register stays as it is, and the same object until the area or the right
  // to edit changes.
  const register = useMemo(
    () => ({
      ...precedentRegister,
      records: inArea(precedents, ({ practice_area }) => practice_area, area),
      card: (precedent: Parameters<typeof PrecedentCard>[0]['precedent']) => (
        <PrecedentCard precedent={precedent} canEdit={canEdit} />
      ),
    }),
    [area, canEdit],
  )
  // Searched in the whole list, so an address also opens a precedent that the chosen area hides.
  const shown = precedents.useList(scopeId).rows.find(({ id }) => id === detail)
  return (
    <>
      <PracticeMark />
      <RegisterView
        register={register}
        scopeId={scopeId}
        canEdit={canEdit}
        buttons={<PracticeAreaSelect value={area} onValueChange={setArea} />}
      />
      {shown && scopeId && (
        <RegisterDialog
          register={precedentRegister}
          scopeId={scopeId}
          entry={shown}
          onClose={() => open('precedents')}
        />
      )}
    </>
  )
}
