import { concealPage, installErrorCard } from './card.ts'

/**
 * Stands in the home page before its modules: `<script src="./shell/error-card.js" vite-ignore></script>`
 */
export const showPageError = installErrorCard(document, window)

const { peAccount, peShell } = globalThis as { peAccount?: unknown; peShell?: { platform(): string } }
// Android shows its pages at once; elsewhere the app's own picture stays until the page is ready.
if (peAccount && peShell?.platform() !== 'android') concealPage(document)
