import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { minify, transformWithOxc, type Plugin } from 'vite'
import type { RuntimeConfig } from '../../client/core/runtimeConfig.ts'

/**
 * Completes index.html with files that are needed before the app loads (`<!--inline file-->`), the runtime
 * configuration, and a content security policy with the hashes of the inline scripts.
 */
export function startPage(config: RuntimeConfig): Plugin[] {
  let root = ''
  return [
    {
      name: 'ruvo:start-page',
      configResolved(resolved) { root = resolved.root },
      transformIndexHtml: {
        order: 'pre',
        handler: async html => (await inlineFiles(html, root))
          .replace('<!--runtime-config-->', () => inlineScript(`window.ruvoConfig=${JSON.stringify(config)}`)),
      },
    },
    {
      name: 'ruvo:security-policy',
      transformIndexHtml: {
        order: 'post', // The hashes must be computed after all other changes to the scripts.
        handler: html => html.replace('<!--security-policy-->', () =>
          `<meta http-equiv="Content-Security-Policy" content="${securityPolicy(html, config.public.apiBase)}">`),
      },
    },
  ]
}

/** Allows the own origin, the API and the inline scripts of the page. */
function securityPolicy(html: string, apiOrigin: string): string {
  const hashes = [...html.matchAll(/<script>(.*?)<\/script>/gs)].map(([, code = '']) =>
    `'sha256-${createHash('sha256').update(code).digest('base64')}'`)
  const rules = {
    'default-src': `'self'`,
    'script-src': `'self' ${hashes.join(' ')}`,
    'style-src': `'self' 'unsafe-inline'`,
    'img-src': `'self' data: blob: ${apiOrigin}`,
    'font-src': `'self' data:`,
    'connect-src': `'self' ${apiOrigin}`,
    'media-src': `'self' blob:`,
    'worker-src': `'self'`,
    'object-src': `'none'`,
    'base-uri': `'self'`,
    'form-action': `'self'`,
  }
  return Object.entries(rules).map(([rule, sources]) => `${rule} ${sources.trim()}`).join('; ')
}

async function inlineFiles(html: string, root: string): Promise<string> {
  for (const [placeholder, file = ''] of html.matchAll(/<!--inline (\S+)-->/g)) {
    const content = await readAsInlineHtml(join(root, file))
    html = html.replace(placeholder, () => content)
  }
  const hasNestedPlaceholders = html.includes('<!--inline ')
  return hasNestedPlaceholders ? inlineFiles(html, root) : html
}

async function readAsInlineHtml(file: string): Promise<string> {
  const text = (await readFile(file, 'utf8')).trim()
  if (extname(file) === '.css') return `<style>${text}</style>`
  if (extname(file) !== '.ts') return text

  const { code } = await transformWithOxc(text, file, { sourcemap: false })
  // Type imports leave this statement behind, which is invalid in an inline script.
  const statements = code.replace('export {};', '')
  const minified = await minify(file, `{${statements}}`, { compress: true, mangle: true })
  return inlineScript(minified.code)
}

/** Creates an inline script, and escapes text that would end it. */
const inlineScript = (code: string) => `<script>${code.trim().replaceAll('</', '<\\/')}</script>`
