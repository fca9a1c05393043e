/*
 * Shows the citations of the current scope as a register that can be narrowed to one practice
 * area, with a dialog over it for the citation whose id stands in the address. The area is local
 * state, but the open citation follows from the frame's detail, so closing the dialog means going
 * back to 'citations'.
 */
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { inArea } from '../parts/inArea.ts'
import { PracticeAreaSelect } from '../parts/PracticeAreaSelect.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { citationRegister, citations } from './citations.ts'

/** The practice's saved citations. The address can open one of them. */
export default function JurivaCitations() {
  const { scopeId, canEdit } = useJuriva()
  const { detail, open } = useFrame()
  const [area, setArea] = useState('')
  // Only the records differ from citationRegister. The memo hands the view the same object until
  // the area changes.
  const register = useMemo(
    () => ({ ...citationRegister, records: inArea(citations, ({ category }) => category, area) }),
    [area],
  )
  // Searched in the unfiltered rows, so the dialog also opens for a citation outside the chosen
  // area. An unknown id finds nothing and no dialog is drawn.
  const shown = citations.useList(scopeId).rows.find(({ id }) => id === detail)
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
          register={citationRegister}
          scopeId={scopeId}
          entry={shown}
          onClose={() => open('citations')}
        />
      )}
    </>
  )
}
