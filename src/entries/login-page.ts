import { loginPage } from '../logins/view/login-page';

Object.assign(globalThis, loginPage);
