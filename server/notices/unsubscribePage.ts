import type { Locale } from '@contract/keys'
import { textsIn } from '../mail/texts'

const style = `
  :root { color-scheme: light dark; font: 18px/1.5 system-ui, sans-serif }
  body { display: grid; place-content: center; min-height: 90vh; margin: 0 24px; text-align: center }
  button { font: inherit; font-weight: 600; min-height: 48px; padding: 0 24px; border: 0; border-radius: 12px;
    background: #46233F; color: #FFFFFF; cursor: pointer }`

// The page's address includes the token. The response has no body, so the script shows the confirmation.
const script = `
  document.forms[0].addEventListener('submit', async event => {
    event.preventDefault()
    const response = await fetch(location.href, { method: 'POST' })
    if (response.ok) document.querySelector('main').textContent = document.querySelector('template').innerHTML
  })`

/**
 * Builds the page that the link in a mail opens. Mail programs open links by themselves to check them, so the page only
 * offers a button, and opening it changes nothing.
 */
export function buildUnsubscribePage(locale: Locale | null): Response {
  const { title, button, done } = textsIn(locale).offPage
  const page = `<!doctype html>
<html lang="${locale ?? 'en'}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="referrer" content="no-referrer">
<title>Ruvo</title>
<style>${style}</style>
<main><h1>${title}</h1><form method="post"><button>${button}</button></form></main>
<template>${done}</template>
<script>${script}</script>
`
  return new Response(page, { headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' } })
}
