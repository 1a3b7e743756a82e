// When a browser translates the page, it replaces each text node with a <font> element. lit-html still sets `data` on
// that element, as if it were the text node. This setter shows the new text, so that translated pages are updated, too.
Object.defineProperty(HTMLFontElement.prototype, 'data', {
  set(this: HTMLElement, text: string) {
    this.textContent = text;
  },
});
