-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.pactora_draw_up(
  p_contract jsonb, p_parties jsonb default '[]', p_template_id uuid default null, p_content jsonb default null
) returns public.pactora_contracts language plpgsql set search_path = '' as $$
declare
  v public.pactora_contracts := jsonb_populate_record(null::public.pactora_contracts, p_contract);
  v_content jsonb := p_content;
begin
  insert into public.pactora_contracts (id, workspace_id, owner_id, title, description, contract_type, status, priority, department, tags, custom_fields,
    value, currency, effective_date, expiration_date, notice_period_days, renewal_notice_date, auto_renew, renewal_terms, jurisdiction, governing_law, contract_number)
  values (coalesce(v.id, gen_random_uuid()), v.workspace_id, coalesce(v.owner_id, auth.uid()), v.title, v.description, coalesce(v.contract_type, 'custom'), coalesce(v.status, 'draft'),
    coalesce(v.priority, 'medium'), v.department, coalesce(v.tags, '{}'), coalesce(v.custom_fields, '{}'), v.value, coalesce(v.currency, 'USD'),
    v.effective_date, v.expiration_date, v.notice_period_days, v.renewal_notice_date, coalesce(v.auto_renew, false), v.renewal_terms,
    v.jurisdiction, v.governing_law, v.contract_number)
  returning * into v;
  insert into public.pactora_parties (contract_id, name, company, email, role, sequence)
  select v.id, trim(p ->> 'name'), nullif(trim(p ->> 'company'), ''), nullif(lower(trim(p ->> 'email')), ''), coalesce(p ->> 'role', 'counterparty'), n
  from jsonb_array_elements(app.list(p_parties)) with ordinality e (p, n) where trim(p ->> 'name') <> '';
  if p_template_id is not null then
    select content into v_content from public.scrivana_documents where record_table = 'pactora_templates' and record_id = p_template_id;
    perform app.pactora_count_use(p_template_id);
  end if;
  if v_content is not null then
    perform public.open_record_text('pactora_contracts', v.id, v_content), app.pactora_seat_parties(v.id);
  end if;
  select * into v from public.pactora_contracts where id = v.id;
  return v;
end $$;

select app.offer('public.pactora_draw_up(jsonb,jsonb,uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
