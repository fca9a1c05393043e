import { useState } from 'react'
import { GrantRegister } from './GrantRegister.tsx'
import { GrantingStudioView } from './studio/GrantingStudioView.tsx'

/** The register of grants, or the studio in its place while grants are being made there. */
export default function Grants() {
  const [inStudio, setInStudio] = useState(false)
  return inStudio ? (
    <GrantingStudioView onClose={() => setInStudio(false)} />
  ) : (
    <GrantRegister onOpenStudio={() => setInStudio(true)} />
  )
}
