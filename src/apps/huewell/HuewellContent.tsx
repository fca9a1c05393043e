import { RotateCcw } from 'lucide-react'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { SkinProvider, useSkin } from '#core/theme/SkinProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { views } from './views.ts'

/** Always in reach, whatever the look has become. */
function WayBack() {
  const { isOwn, resetSkin } = useSkin()
  return (
    isOwn && (
      <Button variant="outline" onClick={resetSkin}>
        <RotateCcw aria-hidden /> Usual look
      </Button>
    )
  )
}

/** Where a person changes how the suite looks, and keeps looks for later. */
export default function HuewellContent() {
  return (
    <SkinProvider>
      <AppFrame app="huewell" groups={views} buttons={<WayBack />} />
    </SkinProvider>
  )
}
