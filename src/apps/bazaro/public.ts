export { itemKinds, marketplaceItems } from './marketplaceData.ts'
