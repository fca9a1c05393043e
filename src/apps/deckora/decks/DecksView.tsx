import { useFrame } from '#core/frame/useFrame.ts'
import { DeckPage } from '../editor/DeckPage.tsx'
import { DecksHome } from './DecksHome.tsx'

/** All presentations, or the one that the address names. */
export default function DecksView() {
  const { detail } = useFrame()
  const [id] = detail.split(/[/?]/)
  return id ? <DeckPage key={id} id={id} /> : <DecksHome />
}
