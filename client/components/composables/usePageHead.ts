import {
  computed, inject, onScopeDispose, provide, shallowReactive, toValue, watchEffect, type ComputedRef, type InjectionKey,
  type MaybeRefOrGetter,
} from 'vue'

interface PageHead {
  /** Title of the page, which is followed by the name of the app. */
  title?: MaybeRefOrGetter<string | undefined>
  /** Meta elements such as `robots`. */
  meta?: { name: string, content: string }[]
}

const hasPageHead = Symbol('page head') as InjectionKey<true>

/** Titles of the current pages. The latest title is shown, since the previous page may still be animating. */
const titles = shallowReactive<ComputedRef<string | undefined>[]>([])

function showTitle() {
  const title = titles.at(-1)?.value
  document.title = title ? `${title} · Ruvo` : 'Ruvo'
}

/** Sets the document title and meta elements while the page is shown. */
export function usePageHead({ title, meta = [] }: PageHead) {
  provide(hasPageHead, true)
  const pageTitle = computed(() => toValue(title))
  const metaElements = meta.map(attributes => Object.assign(document.createElement('meta'), attributes))
  titles.push(pageTitle)
  document.head.append(...metaElements)
  watchEffect(showTitle)

  onScopeDispose(() => {
    titles.splice(titles.indexOf(pageTitle), 1)
    for (const element of metaElements) element.remove()
    showTitle()
  })
}

/** Uses the title of the top bar, unless the page sets its own. */
export function useDefaultPageTitle(title: () => string) {
  if (!inject(hasPageHead, false)) usePageHead({ title })
}
