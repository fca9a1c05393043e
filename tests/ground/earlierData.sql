-- What two people had in January 2027, written by the functions of that time. It is never changed: a database that
-- ends with migration 20270103001940 takes it, and every later one has to keep it.

insert into auth.users (id, email, email_confirmed_at) values
  ('00000000-0000-4000-8000-000000000001', 'ann@example.com', '2027-01-03 09:00Z'),
  ('00000000-0000-4000-8000-000000000002', 'ben@example.com', '2027-01-03 09:00Z');
select set_config('request.jwt.claims',
  '{"sub": "00000000-0000-4000-8000-000000000001", "email": "ann@example.com", "role": "authenticated"}', true);

insert into public.workspaces (id, name, created_by)
values ('10000000-0000-4000-8000-000000000000', 'Northwind', '00000000-0000-4000-8000-000000000001');
insert into public.workspace_members (workspace_id, user_id, role)
values ('10000000-0000-4000-8000-000000000000', '00000000-0000-4000-8000-000000000002', 'viewer');

-- ---------------------------------------------------------------- who owns the company

insert into public.sharewick_companies (id, workspace_id, name)
values ('20000000-0000-4000-8000-000000000000', '10000000-0000-4000-8000-000000000000', 'Northwind');
select public.sharewick_merge_settings('20000000-0000-4000-8000-000000000000',
  '{"currency": "EUR", "snapshots": {"retention": 12}, "access": {"people": [{"email": "ben@example.com", "role": "auditor"}]}}');
insert into public.sharewick_share_classes (id, company_id, name, authorized_shares, issued_shares)
values ('21000000-0000-4000-8000-000000000000', '20000000-0000-4000-8000-000000000000', 'Common', 10000000, 8000000);
insert into public.sharewick_shareholders (company_id, name, email, type, shares, share_class_id)
values ('20000000-0000-4000-8000-000000000000', 'Ann Lee', 'ann@example.com', 'founder', 8000000, '21000000-0000-4000-8000-000000000000');

-- ---------------------------------------------------------------- its books

insert into public.ledgra_companies (id, workspace_id, name, base_currency, settings)
values ('30000000-0000-4000-8000-000000000000', '10000000-0000-4000-8000-000000000000', 'Northwind', 'USD',
  '{"invoicing": {"payment_terms_days": 21}, "banking": {"reconciliation_tolerance_amount": 0.1}}');
insert into public.ledgra_accounts (company_id, code, name, account_type, sub_type)
values ('30000000-0000-4000-8000-000000000000', '1010', 'Bank', 'asset', 'bank'),
  ('30000000-0000-4000-8000-000000000000', '1090', 'Clearing', 'asset', null),
  ('30000000-0000-4000-8000-000000000000', '1200', 'Receivables', 'asset', 'accounts_receivable'),
  ('30000000-0000-4000-8000-000000000000', '2200', 'Output tax', 'liability', 'other_current_liability'),
  ('30000000-0000-4000-8000-000000000000', '4000', 'Sales', 'revenue', null);
insert into public.ledgra_contacts (id, company_id, name, contact_type)
values ('31000000-0000-4000-8000-000000000000', '30000000-0000-4000-8000-000000000000', 'Rive Gauche', 'customer');
select public.ledgra_save_document('30000000-0000-4000-8000-000000000000', 'invoice',
  '{"contact_id": "31000000-0000-4000-8000-000000000000", "issue_date": "2027-01-03", "due_date": "2027-01-24", "currency": "USD"}',
  '[{"description": "Advice", "quantity": 3, "unit_price": 120.5}]', 'sent');
select public.ledgra_record_payment('invoice', id, '{"amount": 100, "payment_date": "2027-01-03"}') from public.ledgra_invoices;

-- ---------------------------------------------------------------- what they write and sign

insert into public.pages (id, workspace_id, title)
values ('40000000-0000-4000-8000-000000000000', '10000000-0000-4000-8000-000000000000', 'Suppliers');
insert into public.databases (id, page_id, name)
values ('41000000-0000-4000-8000-000000000000', '40000000-0000-4000-8000-000000000000', 'Suppliers');
insert into public.database_properties (id, database_id, name, is_title)
values ('42000000-0000-4000-8000-000000000000', '41000000-0000-4000-8000-000000000000', 'Name', true);
insert into public.database_rows (database_id, data)
values ('41000000-0000-4000-8000-000000000000', '{"42000000-0000-4000-8000-000000000000": "Lindenhof"}');
select public.inkseal_add_envelope(
  '{"workspace_id": "10000000-0000-4000-8000-000000000000", "title": "Lease", "status": "sent"}',
  '[{"name": "Dee", "email": "dee@example.com", "fields": [{"field_type": "signature"}]}]');
