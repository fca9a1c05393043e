import { Navigate, useParams } from 'react-router'
import { CapitraShell } from './frame/CapitraShell.tsx'
import { FundraiseProvider } from './records/FundraiseProvider.tsx'
import { placeOfTab } from './views.ts'

/** A company's rounds of financing, each from the first name to the last wire. */
export default function CapitraContent() {
  const [key = '', ...rest] = (useParams()['*'] ?? '').split('/')
  const place = placeOfTab(key)
  if (place) return <Navigate to={`/capitra/${[place, ...rest].join('/')}`} replace />
  return (
    <FundraiseProvider>
      <CapitraShell />
    </FundraiseProvider>
  )
}
