// A browser that translates the page lays <font> in the place of each text, and lit-html writes there as if
// it were the text still: "Comprar 1" must become "Comprar 11" all the same.
Object.defineProperty(HTMLFontElement.prototype, 'data', {
  set(this: HTMLElement, text: string) {
    this.textContent = text;
  },
});
