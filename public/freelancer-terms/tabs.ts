/** A link can name the plan, and the address follows the chosen tab. Back leaves the page, not the tab. */
const address = new URL(location.href)
const tabs = [...document.querySelectorAll<HTMLInputElement>('input[name="plan"]')]

const wanted = tabs.find(({ value }) => value === address.searchParams.get('plan'))
if (wanted) wanted.checked = true

for (const tab of tabs)
  tab.addEventListener('change', () => {
    address.searchParams.set('plan', tab.value)
    history.replaceState(history.state, '', address)
  })

export {}
