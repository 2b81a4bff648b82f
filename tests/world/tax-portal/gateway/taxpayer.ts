import type { Route } from './gateway';

/** What the portal knows of its taxpayers, by registration number; tests change it as they need. */
export class Taxpayers {
  readonly byRin: Record<string, Record<string, unknown>> = {
    '123456789': {
      registrationNumber: '123456789',
      namePrimaryLang: 'Delta Trade and Supplies',
      nameSecondaryLang: 'شركة الدلتا للتجارة والتوريدات',
      taxpayerBranchs: [
        {
          branchNumber: '0',
          branchStartDate: '2019-01-01T00:00:00',
          branchCeaseDate: null,
          address: {
            countryCode: 'EG',
            governorateNamePrimaryLang: 'Cairo',
            governorateNameSecondaryLang: 'القاهرة',
            cityNamePrimaryLang: 'Nasr City',
            cityNameSecondaryLang: 'مدينة نصر',
            streetName: 'شارع عباس العقاد',
            buildingNo: '42',
            postalCode: '11765',
          },
          taxpayerActivities: [{ activityTypeCode: '4690', fromDate: '2019-01-01T00:00:00', toDate: null }],
        },
      ],
    },
  };

  readonly routes: readonly Route[] = [
    {
      method: 'GET',
      path: /^taxpayers\/(\d+)\/light$/,
      answer: (_request, [rin]) => {
        const taxpayer = this.byRin[rin!];
        return taxpayer ? { body: taxpayer } : { status: 404 };
      },
    },
  ];
}
