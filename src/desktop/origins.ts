/**
 * Where the maker publishes. Set these to hosts that you own before you hand out a build: updates and
 * the hub's installers come from here and are run. The domain below is reserved and never answers.
 */

/** The only hosts that the hub downloads installers from or opens pages of. */
export const makerDomain = 'orvane.example'

/** Serves each product's update feed under `/apps/<id>`, and the hub's catalog `/apps.json`. */
export const releaseOrigin = 'https://releases.orvane.example'

/** One public page per product, under `/<id>`. */
export const downloadPageOrigin = 'https://www.orvane.example'

/** Says how the maker's services are doing. */
export const statusPageOrigin = 'https://status.orvane.example'
