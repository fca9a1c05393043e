-- Links by which people without an account fill in a template. The database counts uses, so that the last one goes to one visitor.

create or replace function public.make_patternly_link(p_template_id uuid, p_link jsonb, p_password_hash text default null, p_id uuid default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.patternly_public_links (workspace_id, template_id, title, description, output_format, collect_email, password_hash, max_uses, expires_at,
    brand_color, brand_logo_url, thank_you_message, notify_emails, created_by)
  select t.workspace_id, t.id, r.title, r.description, coalesce(r.output_format, 'pdf'), coalesce(r.collect_email, true), p_password_hash, r.max_uses,
    r.expires_at, r.brand_color, r.brand_logo_url, r.thank_you_message, coalesce(r.notify_emails, '{}'), p_id
  from jsonb_populate_record(null::public.patternly_public_links, p_link) r join public.patternly_templates t on t.id = p_template_id
  returning id into v_id;
  return v_id;
end $$;
select app.offer('public.make_patternly_link(uuid,jsonb,text,uuid)', 'service_role');

-- What a visitor's form needs, for a link that works. Whoever has filled it in may be sending the last use once more.
create or replace function public.open_patternly_link(p_link_id uuid, p_is_filled_in boolean default false) returns jsonb language sql stable security definer set search_path = '' as $$
  select app.patternly_facts(t) || jsonb_build_object('notation', w.notation, 'workspace', w.name,
    'currency', app.people_currency(w.id))
  from public.patternly_public_links l join public.patternly_templates t on t.id = l.template_id join public.workspaces w on w.id = l.workspace_id
  where l.id = p_link_id and l.is_active and coalesce(l.expires_at > now(), true) and (p_is_filled_in or coalesce(l.use_count < l.max_uses, true))
$$;
select app.offer('public.open_patternly_link(uuid,boolean)', 'service_role');

-- Takes one use and keeps its document, or neither. Null once there is none left.
create or replace function public.use_patternly_link(p_link_id uuid, p_name text, p_email text, p_visitor text, p_document jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_public_links;
  v_document_id uuid;
begin
  if not app.let_visitor('patternly ' || p_link_id, p_visitor, 60) then
    raise exception 'Very many documents come from one place.' using errcode = 'PT429';
  end if;
  -- Where the reply got lost on the way, people press the button again: it is the same document, and one use.
  select s.generated_document_id into v_document_id from public.patternly_public_link_submissions s
  join public.patternly_generated_documents d on d.id = s.generated_document_id
  where s.link_id = p_link_id and s.created_at > now() - interval '1 hour' and d.context_values = p_document -> 'values' and d.body_text = p_document ->> 'text'
    and (s.submitter_name, s.submitter_email) is not distinct from (nullif(trim(p_name), ''), nullif(trim(p_email), '')) limit 1;
  if v_document_id is not null then return v_document_id; end if;
  update public.patternly_public_links set use_count = use_count + 1
  where id = p_link_id and is_active and coalesce(expires_at > now(), true) and coalesce(use_count < max_uses, true) returning * into v;
  if v.id is null then return null; end if;
  insert into public.patternly_generated_documents (workspace_id, template_id, template_version, template_title, title, language, jurisdiction_codes,
    body_tiptap, body_text, context_values, output_format, is_personal, signature_required, signature_parties, created_by)
  select v.workspace_id, t.id, t.version, t.title, left(p_document ->> 'title', 500), t.primary_language, t.jurisdiction_codes, p_document -> 'body',
    p_document ->> 'text', p_document -> 'values', v.output_format, t.is_personal, jsonb_array_length(app.list(p_document -> 'parties')) > 0,
    app.list(p_document -> 'parties'), null
  from public.patternly_templates t where t.id = v.template_id returning id into v_document_id;
  insert into public.patternly_public_link_submissions (link_id, submitter_name, submitter_email, status, generated_document_id)
  values (v.id, nullif(trim(p_name), ''), nullif(trim(p_email), ''), 'completed', v_document_id);
  perform app.happened(v, 'used', array[v.created_by], jsonb_build_object('by', coalesce(nullif(trim(p_name), ''), nullif(trim(p_email), ''), 'A visitor'),
    'notice', 'Somebody has filled in your template'));
  return v_document_id;
end $$;
select app.offer('public.use_patternly_link(uuid,text,text,text,jsonb)', 'service_role');
