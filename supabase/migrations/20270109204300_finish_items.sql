-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.import_record(p_company_id uuid, p_kind text, p_record jsonb) returns text
language plpgsql security definer set search_path = '' as $$
begin
  case p_kind
  when 'accounts' then
    insert into public.ledgra_accounts (company_id, code, name, account_type, sub_type, description)
    select p_company_id, nullif(trim(code), ''), name, account_type, sub_type, description
    from jsonb_to_record(p_record) r (code text, name text, account_type text, sub_type text, description text)
    where not exists (select from public.ledgra_accounts a where a.company_id = p_company_id and case when trim(r.code) <> ''
      then lower(trim(a.code)) = lower(trim(r.code)) else lower(trim(a.name)) = lower(trim(r.name)) end);
  when 'contacts' then
    insert into public.ledgra_contacts (company_id, name, contact_type, email, phone, company_name, tax_id, payment_terms, currency, notes)
    select p_company_id, trim(name), contact_type, email, phone, company_name, tax_id, payment_terms, currency, notes
    from jsonb_to_record(p_record) r (name text, contact_type text, email text, phone text, company_name text, tax_id text,
      payment_terms integer, currency text, notes text)
    where not exists (select from public.ledgra_contacts c where c.company_id = p_company_id and lower(c.name) = lower(trim(r.name)));
  else
    insert into public.ledgra_items (company_id, name, sku, description, purchase_description, item_type, unit_price, cost_price, track_inventory)
    select p_company_id, trim(name), sku, description, purchase_description, item_type, unit_price, cost_price, coalesce(track_inventory, false)
    from jsonb_to_record(p_record) r (name text, sku text, description text, purchase_description text, item_type text, unit_price numeric,
      cost_price numeric, track_inventory boolean)
    where not exists (select from public.ledgra_items i where i.company_id = p_company_id and lower(i.name) = lower(trim(r.name)));
  end case;
  return case when found then null else 'already exists' end;
end $$;
set check_function_bodies = on;
-- End of the functions.
