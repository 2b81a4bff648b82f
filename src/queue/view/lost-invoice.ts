import { PORTAL_DOCS_URL } from '../../portal/calls/portal-tabs';
import { html, nothing, type TemplateResult } from '../../shared/view/render';

export interface LostInvoice {
  number: string;
  /** The portal's page of the very receipt: its list of documents has none. */
  receiptUrl: string;
  /** The portal doesn't find it by its number: the owner gives its id. */
  asksForId: boolean;
  busy: boolean;
  answer(found: boolean, uuid?: string): void;
  goBack(): void;
}

/** Asks the owner whether the portal has an invoice that was sent and got no answer. */
export function lostInvoice(lost: LostInvoice): TemplateResult {
  const { number, receiptUrl, asksForId, busy, answer, goBack } = lost;
  const found = (event: SubmitEvent) => {
    event.preventDefault();
    const uuid = new FormData(event.currentTarget as HTMLFormElement).get('uuid');
    answer(true, String(uuid ?? '').trim());
  };
  return html`<form
    class="row cancel"
    @submit=${found}
    @keydown=${({ key }: KeyboardEvent) => key === 'Escape' && goBack()}
  >
    <p>
      دوّر على <bdi>${number}</bdi> في
      ${
        receiptUrl
          ? html`<a href=${receiptUrl} target="_blank">صفحة الإيصال على البوابة</a>. لقيته؟`
          : html`<a href=${PORTAL_DOCS_URL} target="_blank">مستندات البوابة</a>. لقيتها؟`
      }
    </p>
    ${
      asksForId
        ? html`<input
            name="uuid"
            required
            dir="ltr"
            autocomplete="off"
            placeholder="UUID"
            aria-label="رقم المستند على البوابة (UUID)"
          />`
        : nothing
    }
    <button class="primary" ?disabled=${busy}>موجودة</button>
    <button type="button" ?disabled=${busy} @click=${() => answer(false)}>مش موجودة، ابعتها تاني</button>
    <button type="button" class="quiet" @click=${goBack}>رجوع</button>
  </form>`;
}
