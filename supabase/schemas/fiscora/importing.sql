-- Writes records of one kind (accounts, contacts, items, invoices, bills, journals, opening). Each is written
-- whole or not at all, and one that fails holds up none of the others. The answer has an object for each:
-- {} for what was written, else with "skipped" or "failed" and the reason.
create or replace function public.ledgra_import_records(p_company_id uuid, p_kind text, p_records jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_right constant text := '{"accounts": "accounting.edit", "contacts": "sales.edit", "items": "sales.edit", "invoices": "sales.post",
    "bills": "purchases.post", "journals": "accounting.post", "opening": "accounting.post"}'::jsonb ->> p_kind;
  v_record jsonb;
  v_skipped text;
  v_outcomes jsonb[] := '{}';
begin
  if v_right is null then raise exception 'There is no import of "%".', p_kind using errcode = '22023'; end if;
  perform app.require_finance(p_company_id, v_right);
  if jsonb_array_length(p_records) > 1000 then
    raise exception 'At most 1,000 records are imported at a time.' using errcode = '22023';
  end if;
  perform app.lock_books(p_company_id);
  for v_record in select value from jsonb_array_elements(p_records) loop
    begin
      v_skipped := case
        when p_kind in ('invoices', 'bills') then app.import_document(p_company_id, rtrim(p_kind, 's'), v_record)
        when p_kind in ('journals', 'opening') then app.import_entry(p_company_id, p_kind, v_record)
        else app.import_record(p_company_id, p_kind, v_record) end;
      v_outcomes := v_outcomes || case when v_skipped is null then '{}'::jsonb else jsonb_build_object('skipped', v_skipped) end;
    exception when others then
      v_outcomes := v_outcomes || jsonb_build_object('failed', sqlerrm);
    end;
  end loop;
  return to_jsonb(v_outcomes);
end $$;
select app.offer('public.ledgra_import_records(uuid,text,jsonb)', 'authenticated');
