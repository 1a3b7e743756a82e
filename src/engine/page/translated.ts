// When a browser translates the page, it replaces each text node with a <font> element. lit-html still writes to that
// as if it were the text node. This makes it work: "Comprar 1" becomes "Comprar 11" in a translated page, too.
Object.defineProperty(HTMLFontElement.prototype, 'data', {
  set(this: HTMLElement, text: string) {
    this.textContent = text;
  },
});
