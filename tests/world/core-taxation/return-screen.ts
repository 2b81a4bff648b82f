/** A row of the return as the screen's tables have it. */
export type ReturnRow = Record<string, string | number>;
/**
 * The two names also serve as the keys for panels, tabs and typed values, so renaming one reaches
 * through the whole screen.
 */
export interface ReturnRows {
  sales: ReturnRow[];
  purchases: ReturnRow[];
}

/** How a screen behaves. */
export interface Screen {
  /** How long it takes to draw what was done to it. */
  drawsAfterMs: number;
  /** How long after it was opened it shows the rows that were saved before. */
  loadsAfterMs: number;
  /** How long after the sales it shows the purchases. */
  purchasesAfterMs: number;
  /** What tells meanwhile that it loads them. */
  loadingShownBy: 'nothing' | 'mark' | 'requests';
  /** Numbers of invoices whose rows it shows once more when it has saved them. */
  repeats: string[];
  /** How often it silently drops an invoice of this number. */
  drops: Record<string, number>;
  /** The tax that it works out for an invoice of this number, whatever the invoice says. */
  taxes: Record<string, number>;
  submitText: string;
  /** The framework numbers its controls as it makes them, so their ids may be others tomorrow. */
  firstId: number;
  /** How its own scripts send a save. */
  savesBy: 'request' | 'fetch' | 'batch';
}

/**
 * The screen of the VAT return with as much of its framework as others can see. Runs inside the page, so it
 * uses nothing from outside. Fields and choices only count once their change was told.
 */
export function drawReturnScreen(screen: Screen, saved: ReturnRows, service: string): void {
  type Side = keyof ReturnRows;
  interface Item {
    getKey(): string;
    getText(): string;
  }
  const {
    drawsAfterMs,
    loadsAfterMs,
    purchasesAfterMs,
    loadingShownBy,
    repeats,
    drops,
    taxes,
    submitText,
    savesBy,
  } = screen;
  // Without a delay the task runs at once, so its effect is there as soon as the press returns.
  const later = (task: () => void) => (drawsAfterMs > 0 ? setTimeout(task, drawsAfterMs) : task());
  // These arrays are only ever added to, never replaced, because the models at the end hold the
  // same ones.
  const rows: ReturnRows = { sales: [], purchases: [] };
  let isLoading = loadsAfterMs > 0;
  // Loading counts as over once the sales are in, even if the purchases are still to come; neither
  // the mark nor the pending requests cover that second wait.
  const load = () => {
    isLoading = false;
    document.body.removeAttribute('aria-busy');
    rows.sales.push(...saved.sales);
    const loadPurchases = () => rows.purchases.push(...saved.purchases);
    if (purchasesAfterMs > 0) setTimeout(loadPurchases, purchasesAfterMs);
    else loadPurchases();
  };
  if (isLoading) {
    setTimeout(load, loadsAfterMs);
    if (loadingShownBy === 'mark') document.body.setAttribute('aria-busy', 'true');
  } else load();
  // Controls are what scripts can look up by id. What was typed or chosen lands in the record
  // below only when its change is told, and adding a row reads nothing else.
  const controls: Record<string, object> = {};
  const typed: Record<string, string> = {};
  let nextId = screen.firstId;

  const add = (parent: Element, tag: string, id: string, text = '') => {
    const element = document.createElement(tag);
    element.id = id;
    element.textContent = text;
    parent.append(element);
    return element;
  };
  const itemOf = (key: string, text: string): Item => ({ getKey: () => key, getText: () => text });

  // A choice has no element in the page, only a control. Setting its key changes what it shows as
  // selected, but a row takes the key over only after fireChange.
  function combo(id: string, keys: string): void {
    const items = keys.split(' ').map((key) => itemOf(key, `اختيار ${key}`));
    let selected = '';
    controls[id] = {
      getItems: () => items,
      setSelectedKey: (key: string) => {
        selected = key;
      },
      getSelectedKey: () => selected,
      getSelectedItem: () => items.find((item) => item.getKey() === selected) ?? null,
      fireChange: ({ selectedItem }: { selectedItem: Item | null }) => {
        typed[id] = selectedItem?.getKey() ?? '';
      },
    };
  }

  function field(panel: Element, side: Side, name: string, text: string, isOff = false): void {
    // The label takes its number after the count has moved on: with a firstId of 208 the first
    // input is __input208 and its label __label209. What ties them together is the label's "for",
    // not the number.
    const id = name === 'date' ? `__picker${nextId++}` : `__input${nextId++}`;
    add(panel, 'label', `__label${nextId}`, text).setAttribute('for', `${id}-inner`);
    const input = add(add(panel, 'div', id), 'input', `${id}-inner`) as HTMLInputElement;
    input.disabled = isOff;
    input.dataset.side = side;
    input.addEventListener('change', () => {
      typed[side + name] = input.value;
    });
    const type = name === 'date' ? 'sap.m.DatePicker' : 'sap.m.Input';
    controls[id] = { getMetadata: () => ({ getName: () => type }), getEnabled: () => !isOff };
  }

  function button(parent: Element, id: string, text: string, press: () => void): void {
    const element = add(parent, 'button', id, text);
    element.addEventListener('click', press);
    // Pressing by script clicks the real button, so both ways run the same handler.
    controls[id] = { getId: () => id, getText: () => text, firePress: () => element.click() };
  }

  const errors = add(document.body, 'p', '__xmlview2--idFormErrorCount', 'أخطاء');
  errors.hidden = true;
  controls[errors.id] = { getVisible: () => !errors.hidden };
  const panels = {} as Record<Side, HTMLElement>;
  const codes = {
    sales: {
      DocTyp: '1 2 3 5 6 7 8',
      TaxType: '1',
      SchCommTyp: '0 1 2',
      StatTyp: '3 4 5',
      CommTyp: '1 2 5 7 16 19 33',
    },
    purchases: { DocTyp: '1 2 3 4', TaxType: '1', SchCommTyp: '0', StatTyp: '1 2 5', CommTyp: '3 4 5 7' },
  };

  function addRow(side: Side, party: string): void {
    // Choices are kept under their control's id, such as IdComboBoxSalesDocTyp, but fields under
    // side and name, such as "salesnumber".
    const code = (name: string) => typed[`IdComboBox${party}${name}`] ?? '';
    const text = (name: string) => typed[side + name] ?? '';
    const number = text('number');
    const CommTyp = code('CommTyp');
    const total = Number(text('price')) * Number(text('quantity'));
    // A price of 100, a quantity of 3 and a discount of 50 give a net of 250, a tax of 35 and a
    // total of 285.00. Rounding is to whole piastres.
    const net = Math.round((total - Number(text('discount'))) * 100) / 100;
    // A tax set for this invoice number goes first, even if it is 0; then the types 2 and 7 are
    // free of tax, and the rest pay 14 percent.
    const tax = taxes[number] ?? (/^[27]$/.test(CommTyp) ? 0 : Math.round(net * 14) / 100);
    // All choices must be made, and number, party and date filled in. A net of 0 or one that is no
    // number fails as well; registration number and address may stay empty.
    const isWhole =
      Object.keys(codes[side]).every((name) => code(name) !== '') &&
      [number, text('party'), net].every(Boolean) &&
      /^\d\d\.\d\d\.\d{4}$/.test(text('date'));
    const isSale = side === 'sales';
    // Built at the press, before the delay, so what is typed while the screen still draws doesn't
    // get into this row.
    const row = {
      [isSale ? 'DOC_TYP_S' : 'DOC_TYP_P']: code('DocTyp'),
      [isSale ? 'COMM_TYPE_S' : 'COMM_TYPE_P']: CommTyp,
      ...{ INVNUM: number, CUST_NAME: text('party'), CUST_REG_NO: text('regNo'), ADDRESS: text('address') },
      ...{ DOC_TIN_NUM: text('date'), UNITP: text('price'), DISC: text('discount') },
      ...{ NET_AMM: net.toFixed(2), TAX_VAL: tax.toFixed(2), TOTAL: (net + tax).toFixed(2) },
    };
    later(() => {
      // With a count of 2 the first two presses add nothing and the third does. No error is shown
      // for a dropped row, yet its fields are emptied as usual.
      const left = drops[number] ?? 0;
      drops[number] = left - 1;
      // Once an incomplete row has brought the error up, it stays: a good row after it doesn't
      // hide it again.
      errors.hidden &&= isWhole;
      if (isWhole && left <= 0) rows[side].push(row);
      // The fields are emptied for the next row.
      for (const input of panels[side].querySelectorAll('input')) input.value = '';
      // Emptying an input by script fires no change event, so the typed values have to be deleted
      // too, or they would slip into the next row. The choices have other keys and stay for the
      // next row.
      for (const key of Object.keys(typed)) if (key.startsWith(side)) delete typed[key];
    });
  }

  const SIDES = { sales: ['Sales', 'العميل'], purchases: ['Purchases', 'المورد'] } as const;
  for (const side of ['sales', 'purchases'] as const) {
    const [party, name] = SIDES[side];
    const panel = add(document.body, 'section', `panel-${side}`);
    panels[side] = panel;
    for (const [code, keys] of Object.entries(codes[side])) combo(`IdComboBox${party}${code}`, keys);
    field(panel, side, 'number', 'رقم الفاتورة');
    field(panel, side, 'party', `اسم ${name}`);
    // Cuts off the article's two letters, since the text before it already ends in the joined
    // form.
    field(panel, side, 'regNo', `رقم التسجيل الضريبي لل${name.slice(2)}`);
    field(panel, side, 'fileNo', `رقم الملف الضريبي لل${name.slice(2)}`);
    field(panel, side, 'address', 'العنوان');
    field(panel, side, 'nationalId', 'الرقم القومي');
    field(panel, side, 'mobile', 'رقم الموبيل');
    field(panel, side, 'date', 'تاريخ الفاتورة');
    field(panel, side, 'product', 'إسم المنتج');
    field(panel, side, 'code', 'كود المنتج');
    field(panel, side, 'unit', 'وحدة قياس المنتج');
    field(panel, side, 'price', 'سعر الوحدة');
    field(panel, side, 'rate', 'فئة الضريبة', true);
    field(panel, side, 'quantity', 'كمية المنتج');
    field(panel, side, 'total', 'المبلغ الإجمالي', true);
    field(panel, side, 'discount', 'قيمة الخصم');
    field(panel, side, 'net', 'المبلغ الصافي', true);
    field(panel, side, 'tax', 'قيمة الضريبة', true);
    field(panel, side, 'sum', 'إجمالي', true);
    // The number follows the panel's 19 fields: with a firstId of 208 the sales button is
    // __button227 and the purchases button __button247.
    button(panel, `__button${nextId++}`, 'اضافة مستند', () => addRow(side, party));
  }
  // Both panels stay in the page with all their fields; only the hidden mark tells which one is
  // open.
  const show = (shown: string) => {
    for (const side of ['sales', 'purchases'] as const) panels[side].hidden = side !== shown;
  };
  show('sales');
  controls.tabs = {
    getMetadata: () => ({ getName: () => 'sap.m.IconTabBar' }),
    getItems: () => [itemOf('sales', 'المبيعات'), itemOf('purchases', 'المشتريات')],
    // Selecting a tab's key alone does nothing here; the panel changes only through fireSelect.
    setSelectedKey: () => undefined,
    fireSelect: ({ key }: { key: string }) => later(() => show(key)),
  };

  const send = (method: string, address: string, body: string) => {
    if (savesBy === 'fetch') return void fetch(address, { method, body });
    const request = new XMLHttpRequest();
    request.open(method, address);
    request.send(body);
  };
  button(document.body, '__xmlview2--idFormValidate', 'التحقق', () => undefined);
  button(document.body, '__xmlview2--idFormSave', 'حفظ المسودة', () => {
    // The body is fixed before the repeats are added, so a doubled row shows on the screen now and
    // is sent only with the next save. Each further save doubles the rows that are there by then.
    const body = JSON.stringify(rows);
    rows.sales.push(...rows.sales.filter(({ INVNUM }) => repeats.includes(String(INVNUM))));
    if (savesBy !== 'batch') return send('PUT', `${service}/FormBundles('DRAFT')`, body);
    // The same save wrapped as one part of a batch; the rows are the only braces in it, so they
    // can be picked out of the text.
    return send(
      'POST',
      `${service}/$batch`,
      `--part\r\n\r\nPUT FormBundles('DRAFT') HTTP/1.1\r\n\r\n${body}\r\n--part--`,
    );
  });
  // One that stands where another version of the screen has its button for adding.
  for (const id of ['__xmlview2--idFormSubmit', '__button27', '__button20'])
    button(document.body, id, submitText, () => send('POST', `${service}/SubmitReturn`, '{}'));

  // The same arrays as above, so a script that reads a model sees each row as soon as it is added.
  const models = { ZVTF1_SALESModel: rows.sales, ZVTF1_PURCHASESModel: rows.purchases };
  const core = {
    byId: (id: string) => controls[id],
    mElements: controls,
    getModel: (name: keyof typeof models) => ({ getData: () => models[name] }),
  };
  interface Component {
    getDataProvider?(): { ERP: object };
  }
  const page = window as unknown as {
    sap?: { ui: { getCore(): { getComponent?(name: string): Component } } };
  };
  // Must be read before window.sap is replaced below, since the page's own components are carried
  // over from it.
  const known = page.sap?.ui.getCore();
  const erp = known?.getComponent?.('AppComponent').getDataProvider?.().ERP;
  // Added to the ERP object that the page already has, so that whoever asks it later finds the
  // function. Without a runtime it lands on an object that nobody keeps.
  Object.assign(erp ?? {}, { hasPendingRequests: () => isLoading && loadingShownBy === 'requests' });
  page.sap = { ui: { getCore: () => ({ ...known, ...core }) } };
}
