import { continueWith, ensureInstalled } from './install.mjs'

ensureInstalled()
continueWith('dev.ts')
