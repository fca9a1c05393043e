import { CompanyDetails } from './CompanyDetails.tsx'

export default function CompanyProfile() {
  return (
    <div>
      <CompanyDetails />
    </div>
  )
}
