import { CompanyDetails } from './CompanyDetails.tsx'

export default function CompanyProfile() {
  return (
    <div className="px-6 pb-6">
      <CompanyDetails />
    </div>
  )
}
