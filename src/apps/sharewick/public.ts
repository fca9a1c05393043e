export { type CompanyEquity, useCompanyEquity } from './parts/useCompanyEquity.ts'
