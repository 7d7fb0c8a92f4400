import { showErrors } from './banner.ts'

/**
 * Stands in a page before its modules, so that a module which cannot even be read is told of too:
 * `<script src="./shell/error-banner.js" vite-ignore></script>`
 */
export const stopErrorBanner = showErrors(document, window)
