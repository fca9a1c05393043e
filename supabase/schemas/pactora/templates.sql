-- Templates and the contracts that are drawn up from them. A template's text is a document, too.
create or replace function app.open_templates(p_ids uuid[], p_write boolean) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.pactora_templates
  where id = any (p_ids) and workspace_id = any (case when p_write then app.my_template_workspaces() else app.my_workspaces() end)
$$;

create or replace function app.pactora_template_text(p_template_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', name) from public.pactora_templates where id = p_template_id
$$;

create or replace function app.pactora_keep_template(p_template_id uuid, p_agreement_id uuid) returns void language plpgsql set search_path = '' as $$
begin
  raise exception 'A template is nothing to sign. Draw up a contract from it.' using errcode = 'PT409', detail = 'template';
end $$;

-- The list says what a template leaves open. What is written in one sitting is one version.
create or replace function app.pactora_follow_template(p_template_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.pactora_templates t set variables = app.names_in(d.content), version = version + (t.updated_at < now() - interval '1 hour')::int
  from public.scrivana_documents d where t.id = p_template_id and d.record_table = 'pactora_templates' and d.record_id = t.id
$$;

create or replace function app.names_in(p_content jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(name order by n), '[]') from (
    select name, min(n) as n from jsonb_path_query(p_content, 'strict $.**?(@."type" == "variable")."attrs"."variableName"') with ordinality v (name, n)
    group by name) names
$$;

-- Makes a template with its text, which is written in the same moment.
create or replace function public.pactora_add_template(p_template jsonb, p_content jsonb default null) returns public.pactora_templates
language plpgsql set search_path = '' as $$
declare v public.pactora_templates := jsonb_populate_record(null::public.pactora_templates, p_template);
begin
  insert into public.pactora_templates (workspace_id, name, description, category_id, contract_type, clause_ids, variables)
  values (v.workspace_id, trim(v.name), v.description, v.category_id, coalesce(v.contract_type, 'custom'), coalesce(v.clause_ids, '{}'), app.names_in(p_content))
  returning * into v;
  perform public.open_record_text('pactora_templates', v.id, p_content);
  return v;
end $$;
select app.offer('public.pactora_add_template(jsonb,jsonb)', 'authenticated');

create or replace function public.pactora_copy_template(p_template_id uuid) returns public.pactora_templates
language sql set search_path = '' as $$
  select public.pactora_add_template(to_jsonb(t) || jsonb_build_object('name', t.name || ' (Copy)'), (
    select content from public.scrivana_documents where record_table = 'pactora_templates' and record_id = t.id))
  from public.pactora_templates t where id = p_template_id
$$;
select app.offer('public.pactora_copy_template(uuid)', 'authenticated');

-- Contracts as given, each with its "parties". Rights are worked out once for each statement, so that a file's hundreds come in two.
create or replace function app.pactora_add_contracts(p_contracts jsonb) returns void language plpgsql set search_path = '' as $$
begin
  insert into public.pactora_contracts (id, workspace_id, owner_id, title, description, contract_type, status, priority, department, tags, custom_fields,
    value, currency, effective_date, expiration_date, notice_period_days, renewal_notice_date, auto_renew, renewal_terms, jurisdiction, governing_law, contract_number, listed_as)
  select v.id, v.workspace_id, coalesce(v.owner_id, auth.uid()), v.title, v.description, coalesce(v.contract_type, 'custom'), coalesce(v.status, 'draft'),
    coalesce(v.priority, 'medium'), v.department, coalesce(v.tags, '{}'), coalesce(v.custom_fields, '{}'), v.value, coalesce(v.currency, app.dealwright_currency(v.workspace_id)),
    v.effective_date, v.expiration_date, v.notice_period_days, v.renewal_notice_date, coalesce(v.auto_renew, false), v.renewal_terms,
    v.jurisdiction, v.governing_law, v.contract_number, v.listed_as
  from jsonb_populate_recordset(null::public.pactora_contracts, p_contracts) v;
  insert into public.pactora_parties (contract_id, name, company, email, role, sequence)
  select (c ->> 'id')::uuid, trim(p ->> 'name'), nullif(trim(p ->> 'company'), ''), nullif(lower(trim(p ->> 'email')), ''), coalesce(p ->> 'role', 'counterparty'), n
  from jsonb_array_elements(p_contracts) c, jsonb_array_elements(app.list(c -> 'parties')) with ordinality e (p, n) where trim(p ->> 'name') <> '';
end $$;

-- A new contract with its parties and, from a template or as given, its text: all or nothing.
create or replace function public.pactora_draw_up(
  p_contract jsonb, p_parties jsonb default '[]', p_template_id uuid default null, p_content jsonb default null
) returns public.pactora_contracts language plpgsql set search_path = '' as $$
declare
  v_id constant uuid := coalesce((p_contract ->> 'id')::uuid, gen_random_uuid());
  v public.pactora_contracts;
  v_content jsonb := p_content;
begin
  perform app.pactora_add_contracts(jsonb_build_array(p_contract || jsonb_build_object('id', v_id, 'parties', p_parties)));
  if p_template_id is not null then
    select content into v_content from public.scrivana_documents where record_table = 'pactora_templates' and record_id = p_template_id;
    perform app.pactora_count_use(p_template_id);
  end if;
  if v_content is not null then
    perform public.open_record_text('pactora_contracts', v_id, v_content), app.pactora_seat_parties(v_id);
  end if;
  select * into v from public.pactora_contracts where id = v_id;
  return v;
end $$;
select app.offer('public.pactora_draw_up(jsonb,jsonb,uuid,jsonb)', 'authenticated');

-- Counted here, since not everybody who uses a template may change it.
create or replace function app.pactora_count_use(p_template_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.pactora_templates set usage_count = usage_count + 1
  where id = p_template_id and workspace_id = any (app.my_workspaces('editor'))
$$;
