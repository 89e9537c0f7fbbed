import {
  computed, inject, onScopeDispose, provide, shallowReactive, toValue, watchEffect, type ComputedRef, type InjectionKey,
  type MaybeRefOrGetter,
} from 'vue'

interface PageHead {
  /** What the page is called; the name of the app follows it, and stands alone while there is nothing else. */
  title?: MaybeRefOrGetter<string | undefined>
  /** What others are told about the page, such as `robots`. */
  meta?: { name: string, content: string }[]
}

const hasHead = Symbol('page head') as InjectionKey<true>

/** The newest page comes last: the one before it may still be leaving. */
const titles = shallowReactive<ComputedRef<string | undefined>[]>([])

function showTitle() {
  const title = titles.at(-1)?.value
  document.title = title ? `${title} · Ruvo` : 'Ruvo'
}

/** How tabs, histories and screen readers name the page, as long as it is shown. */
export function usePageHead({ title, meta = [] }: PageHead) {
  provide(hasHead, true)
  const own = computed(() => toValue(title))
  const entries = meta.map(entry => Object.assign(document.createElement('meta'), entry))
  titles.push(own)
  document.head.append(...entries)
  watchEffect(showTitle)

  onScopeDispose(() => {
    titles.splice(titles.indexOf(own), 1)
    for (const entry of entries) entry.remove()
    showTitle()
  })
}

/** For the bar at the top, unless the page says itself what it is called. */
export function useDefaultPageTitle(title: () => string) {
  if (!inject(hasHead, false)) usePageHead({ title })
}
