export { ChannelReturns as default } from './CampaignReturns.tsx'
