import type { Component } from 'vue'

/** Each `SomethingPage.vue` in a subfolder is a page at /workbench/something. */
const files = import.meta.glob<Component>('./*/*Page.vue', { import: 'default' })

export const workbenchPages = Object.entries(files).map(([file, load]) => {
  const name = file.replace(/^.*\/|Page\.vue$/g, '').replace(/\B[A-Z]/g, letter => `-${letter}`).toLowerCase()
  return { name, path: `/workbench/${name}`, load }
})
