export { Geography as default } from './Devices.tsx'
