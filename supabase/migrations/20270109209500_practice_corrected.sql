-- Documents are counted on the day on which they were delivered, too.
create index on public.patternly_generated_documents (workspace_id, delivered_at) where delivered_at is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function juriva_keep_findings(uuid,uuid,jsonb,boolean);

create or replace function public.juriva_note_conflicts(p_workspace_id uuid, p_checked jsonb, p_found jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_checked uuid[];
  v_count int := 0;
  v record;
  v_conflict public.juriva_conflicts;
begin
  with seen as (select * from jsonb_populate_recordset(null::public.juriva_parties, p_checked)), done as (
    update public.juriva_parties p set checked_at = now() from seen s
    where p.id = s.id and p.workspace_id = p_workspace_id and (p.name, p.company, p.email, p.role) is not distinct from (s.name, s.company, s.email, s.role)
    returning p.id)
  select coalesce(array_agg(id), '{}') into v_checked from done;
  delete from public.juriva_conflicts c where party_id = any (v_checked) and resolved_at is null and waived_at is null
    and not exists (select from jsonb_to_recordset(p_found) f (party_id uuid, other_id uuid) where (f.party_id, f.other_id) = (c.party_id, c.other_id));
  for v in
    select a.id as party_id, b.id as other_id, a.name as entity_a, b.name as entity_b, a.role as role_a, b.role as role_b, a.matter_id,
      b.matter_id as other_matter_id, f.severity, left(f.reason, 2000) as reason, m.responsible_id, m.created_by
    from jsonb_to_recordset(p_found) f (party_id uuid, other_id uuid, severity text, reason text)
    join public.juriva_parties a on a.id = f.party_id join public.juriva_parties b on b.id = f.other_id join public.juriva_matters m on m.id = a.matter_id
    where a.id = any (v_checked) and a.workspace_id = p_workspace_id and b.workspace_id = p_workspace_id and a.matter_id <> b.matter_id
  loop
    if exists (
      select from public.juriva_conflicts c where (resolved_at is not null or waived_at is not null) and (
        (party_id, other_id, entity_a, entity_b, role_a, role_b) = (v.party_id, v.other_id, v.entity_a, v.entity_b, v.role_a, v.role_b)
        or (party_id, other_id, entity_a, entity_b, role_a, role_b) = (v.other_id, v.party_id, v.entity_b, v.entity_a, v.role_b, v.role_a)))
    then
      delete from public.juriva_conflicts where (party_id, other_id) = (v.party_id, v.other_id) and resolved_at is null and waived_at is null;
      continue;
    end if;
    -- Known already: only what is said about it may be new.
    update public.juriva_conflicts set entity_a = v.entity_a, entity_b = v.entity_b, role_a = v.role_a, role_b = v.role_b, severity = v.severity, reason = v.reason
    where (party_id, other_id) = (v.party_id, v.other_id) and resolved_at is null and waived_at is null;
    continue when found;
    insert into public.juriva_conflicts (workspace_id, party_id, other_id, matter_id, other_matter_id, entity_a, entity_b, role_a, role_b, severity, reason)
    values (p_workspace_id, v.party_id, v.other_id, v.matter_id, v.other_matter_id, v.entity_a, v.entity_b, v.role_a, v.role_b, v.severity, v.reason)
    on conflict (least(party_id, other_id), greatest(party_id, other_id)) where resolved_at is null and waived_at is null do nothing returning * into v_conflict;
    continue when v_conflict.id is null;
    v_count := v_count + 1;
    perform app.happened(v_conflict, 'found', array[app.juriva_first_here(p_workspace_id, v.responsible_id, v.created_by)], jsonb_build_object(
      'by', 'The conflict check', 'severity', 'warning', 'notice', format('%s may be in conflict with %s', v.entity_a, v.entity_b), 'message', v.reason));
    v_conflict := null;
  end loop;
  return v_count;
end $$;

select app.offer('public.juriva_note_conflicts(uuid,jsonb,jsonb)', 'service_role');

create or replace function public.juriva_keep_findings(p_document_id uuid, p_reader uuid, p_findings jsonb, p_read_for text[] default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.juriva_documents;
begin
  select * into v from public.juriva_documents where id = p_document_id for update;
  delete from public.juriva_findings where document_id = v.id
    and (requirement <> all (p_read_for) or requirement in (select f ->> 'requirement' from jsonb_array_elements(p_findings) f));
  insert into public.juriva_findings (workspace_id, document_id, position, requirement, category, severity, status, details, quote, remediation, checked_by)
  select v.workspace_id, v.id, (select coalesce(max(position), 0) from public.juriva_findings where document_id = v.id) + row_number() over (),
    requirement, category, severity, status, details, quote, remediation, p_reader
  from jsonb_populate_recordset(null::public.juriva_findings, p_findings);
  if p_read_for is not null then perform app.happened(v, 'checked', p_details => jsonb_build_object('by', app.person_label(p_reader))); end if;
end $$;

select app.offer('public.juriva_keep_findings(uuid,uuid,jsonb,text[])', 'service_role');

create or replace function app.juriva_follow_parties() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.juriva_matters m set client = c.name
  from (
    select w.matter_id, coalesce((
      select p.name from public.juriva_parties p where p.matter_id = w.matter_id and role = 'client' order by position, created_at, id limit 1), '') as name
    from (select distinct matter_id from changed) w) c
  where m.id = c.matter_id and m.client <> c.name;
  if tg_op = 'UPDATE' and pg_trigger_depth() = 1 then
    -- Who was in conflict with somebody under their former name is looked for again as well.
    update public.juriva_parties set checked_at = null where checked_at is not null and id in (
      select c.party_id from public.juriva_conflicts c join changed w on w.id = c.other_id
      where w.checked_at is null and c.resolved_at is null and c.waived_at is null);
  end if;
  if tg_op <> 'DELETE' then
    perform app.wake_work('juriva-conflicts', now(), jsonb_build_object('workspace_id', workspace_id))
    from (select distinct workspace_id from changed where checked_at is null) w;
  end if;
  return null;
end $$;

create or replace function app.patternly_facts(p_template public.patternly_templates) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', p_template.id, 'workspace_id', p_template.workspace_id, 'version', p_template.version, 'title', p_template.title,
    'language', p_template.primary_language, 'jurisdictions', to_jsonb(p_template.jurisdiction_codes), 'body', p_template.body_tiptap,
    'formats', to_jsonb(p_template.output_formats), 'is_personal', p_template.is_personal,
    'signers', case when p_template.signature_required then to_jsonb(p_template.signature_party_keys) end, 'variables', app.patternly_own_variables(p_template))
$$;

create or replace function public.patternly_insights(p_workspace_id uuid, p_from date, p_to date) returns jsonb language sql stable set search_path = '' as $$
  with days as materialized (
    select d::date as day, n, d at time zone app.workspace_zone(p_workspace_id) as began
    -- The last one is only where the one before ends.
    from generate_series(p_from::timestamp, least(p_to, p_from + 366) + 1, interval '1 day') with ordinality s (d, n)
  ), bounds as materialized (
    select array_agg(began order by n) as began, min(began) as first, max(began) as last from days
  ), sums as materialized (
    -- What was made before these days and delivered on one of them counts as delivered.
    select grouping(made_on, delivered_on, template_id, delivery_target) as kind, made_on, delivered_on, template_id, delivery_target,
      count(*) filter (where is_made) as count, count(*) filter (where is_delivered) as delivered,
      count(bulk_run_id) filter (where is_made) as from_lists, max(created_at) as last_at
    from (
      select d.*, width_bucket(created_at, (select began from bounds)) as made_on, width_bucket(delivered_at, (select began from bounds)) as delivered_on,
        created_at >= (select first from bounds) and created_at < (select last from bounds) as is_made,
        delivered_at >= (select first from bounds) and delivered_at < (select last from bounds) as is_delivered
      from public.patternly_generated_documents d
      where workspace_id = p_workspace_id and (created_at >= (select first from bounds) and created_at < (select last from bounds)
        or delivered_at >= (select first from bounds) and delivered_at < (select last from bounds))
    ) found
    group by grouping sets ((), (made_on), (delivered_on), (template_id), (delivery_target))
  )
  select jsonb_build_object(
    'kpis', (select jsonb_build_object('documents', count, 'delivered', delivered, 'from_lists', from_lists,
      'templates_used', (select count(template_id) from sums where kind = 13 and count > 0)) from sums where kind = 15),
    'days', (select jsonb_agg(jsonb_build_object('day', day, 'generated', coalesce(m.count, 0), 'delivered', coalesce(d.delivered, 0)) order by n)
      from days left join sums m on m.kind = 7 and m.made_on = n left join sums d on d.kind = 11 and d.delivered_on = n
      where n <= (select max(n) - 1 from days)),
    'templates', (select coalesce(jsonb_agg(to_jsonb(t) order by uses desc, template_title), '[]') from (
      select template_id, (select template_title from public.patternly_generated_documents d
          where d.workspace_id = p_workspace_id and d.template_id is not distinct from s.template_id and d.created_at = s.last_at limit 1) as template_title,
        count as uses, delivered, last_at as last_used_at
      from sums s where kind = 13 order by count desc, template_id limit 50) t),
    'targets', (select coalesce(jsonb_agg(jsonb_build_object('target', delivery_target, 'count', delivered) order by delivered desc, delivery_target), '[]')
      from sums where kind = 14 and delivery_target is not null and delivered > 0))
$$;

select app.offer('public.patternly_insights(uuid,date,date)', 'authenticated');

create or replace function public.use_patternly_link(p_link_id uuid, p_name text, p_email text, p_visitor text, p_document jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_public_links;
  v_document_id uuid;
begin
  if not app.let_visitor('patternly ' || p_link_id, p_visitor, 60) then
    raise exception 'Very many documents come from one place.' using errcode = 'PT429';
  end if;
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

create or replace function public.withdraw_patternly_listing(p_template_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v public.patternly_templates;
begin
  delete from public.patternly_listings where template_id = p_template_id and workspace_id is not null
    and (workspace_id = any (app.my_workspaces('admin')) or app.is_curator());
  if not found then raise exception 'Only an admin of its workspace takes a template off the marketplace.' using errcode = '42501'; end if;
  update public.patternly_templates set is_published = false where id = p_template_id returning * into v;
  if v.workspace_id = any (app.my_workspaces('admin')) then return; end if;
  insert into public.patternly_moderation_decisions (subject_type, subject_id, template_id, decision, decided_by)
  values ('listing', v.id, v.id, 'withdrawn', auth.uid());
  -- Whoever sells it would only wonder why nobody buys any more.
  perform app.happened(v, 'publishing_ended', array(
    select user_id from public.workspace_members where workspace_id = v.workspace_id and role in ('owner', 'admin')),
    jsonb_build_object('by', 'The marketplace', 'notice', format('“%s” was taken off the marketplace', v.title)));
end $$;

select app.offer('public.withdraw_patternly_listing(uuid)', 'authenticated');

create or replace function public.patternly_view_series(p_template_id uuid, p_days int default 30) returns table (date date, views int)
language sql stable security definer set search_path = '' as $$
  with today as (select (now() at time zone 'UTC')::date as day)
  select d::date, (select count(*)::int from public.patternly_template_views where template_id = p_template_id and viewed_at = d::date)
  from today cross join generate_series(day - (least(greatest(p_days, 1), 366) - 1), day, interval '1 day') d
  where exists (select from public.patternly_templates where id = p_template_id and workspace_id = any (app.my_workspaces())) order by 1
$$;

select app.offer('public.patternly_view_series(uuid,integer)', 'authenticated');

create or replace function public.patternly_reports() returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(to_jsonb(r) || jsonb_build_object('title', coalesce(l.title, q.listing ->> 'title', ''),
    'publisher', coalesce(l.publisher, q.listing ->> 'publisher', ''), 'is_listed', l.template_id is not null)
    order by r.status = 'open' desc, r.created_at desc, r.id), '[]')
  from (select * from public.patternly_abuse_reports order by status = 'open' desc, created_at desc, id limit 200) r
  left join public.patternly_listings l using (template_id)
  left join lateral (select listing from public.patternly_publish_requests
    where template_id = r.template_id and status = 'approved' order by reviewed_at desc limit 1) q on true
  where app.is_curator()
$$;

select app.offer('public.patternly_reports()', 'authenticated');

create or replace function app.patternly_notice_kind(p_event text) returns text language sql immutable set search_path = '' as $$
  select case
    when p_event = 'approval_requested' then 'review_requested'
    when p_event like 'approv%' or p_event in ('rejected', 'changes_requested') then 'review_decided'
    when p_event in ('completed', 'failed') then 'list_finished'
    when p_event in ('published', 'publishing_refused', 'publishing_ended') then 'published'
    else p_event end
$$;

create or replace function app.patternly_forget_sessions() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.patternly_session_events where template_id in (select template_id from added) and created_at < now() - interval '30 days';
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
