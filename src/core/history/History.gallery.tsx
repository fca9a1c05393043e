import { SampleSuite } from '#core/ui/gallery/SampleSuite.tsx'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import { History } from './History.tsx'

export default function HistoryGallery() {
  return (
    <SampleSuite apps={[]} path="/">
      <Specimen title="What happened to a record" className="block max-w-90">
        <History of={{ recordId: 'a' }} words={{ signed: 'signed this' }} />
      </Specimen>
      <Specimen title="What happened in an app" className="block max-w-160">
        <History of={{ workspaceId: 'w1', app: 'pactora' }} onOpen={() => {}} />
      </Specimen>
    </SampleSuite>
  )
}
