-- Templates: lists and figures that stay quick with 200,000 documents, and what each person wants to hear.

-- The texts of documents lie apart, and a search reads one column.
alter table public.patternly_generated_documents set (toast_tuple_target = 256);
alter table public.patternly_generated_documents add column search_text text not null generated always as (title || ' ' || template_title) stored;

-- Without a row: in the app.
create table public.patternly_notification_preferences (
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  event_type text not null check (event_type ~ '^[a-z_]{1,40}$'),
  in_app boolean not null default true,
  email boolean not null default false,
  primary key (user_id, event_type)
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.keep_patternly_rows(p_run_id uuid, p_rows jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.patternly_bulk_runs;
  v_done int;
  v_failed int;
begin
  select * into v_run from public.patternly_bulk_runs where id = p_run_id for update;
  if v_run.status is distinct from 'running' then return 0; end if;
  with results as materialized (
    select i.*, gen_random_uuid() as document_id, r ->> 'error' as error, r -> 'body' as body, r ->> 'text' as body_text
    from jsonb_array_elements(p_rows) r
    join public.patternly_bulk_run_items i on i.id = (r ->> 'id')::uuid and i.bulk_run_id = v_run.id and i.status = 'waiting'
  ), made as (
    insert into public.patternly_generated_documents (id, workspace_id, template_id, template_version, template_title, title, language,
      jurisdiction_codes, body_tiptap, body_text, context_values, output_format, is_personal, bulk_run_id, created_by, created_at)
    select document_id, v_run.workspace_id, v_run.template_id, v_run.template_version, v_run.template_title, document_title, v_run.language,
      v_run.jurisdiction_codes, body, coalesce(body_text, ''), context_values, v_run.output_format, v_run.is_personal, v_run.id, v_run.created_by,
      -- Newest first, they stand in the order of the list.
      v_run.created_at - row_index * interval '1 microsecond'
    from results where error is null
    returning id
  ), told as (
    update public.patternly_bulk_run_items i set status = case when error is null then 'succeeded' else 'failed' end,
      error_message = left(error, 2000), generated_document_id = (select id from made where id = r.document_id)
    from results r where i.id = r.id returning i.status
  )
  select count(*) filter (where status = 'succeeded'), count(*) filter (where status = 'failed') into v_done, v_failed from told;
  update public.patternly_bulk_runs set succeeded_rows = succeeded_rows + v_done, failed_rows = failed_rows + v_failed
  where id = v_run.id returning * into v_run;
  if v_run.succeeded_rows + v_run.failed_rows < v_run.total_rows then return v_run.total_rows - v_run.succeeded_rows - v_run.failed_rows; end if;
  update public.patternly_bulk_runs set status = case when succeeded_rows = 0 then 'failed' else 'completed' end, finished_at = now()
  where id = v_run.id returning * into v_run;
  perform app.happened(v_run, v_run.status, array[v_run.created_by], jsonb_build_object(
    'notice', case when v_run.failed_rows = 0 then 'Your documents are ready' else 'Some documents could not be made' end,
    'message', format('%s: %s made, %s failed', v_run.template_title, v_run.succeeded_rows, v_run.failed_rows),
    'severity', case when v_run.failed_rows = 0 then 'info' else 'warning' end, 'by', 'Templates'));
  return 0;
end $$;

select app.offer('public.keep_patternly_rows(uuid,jsonb)', 'service_role');

create or replace function public.patternly_insights(p_workspace_id uuid, p_from date, p_to date) returns jsonb language sql stable set search_path = '' as $$
  with days as materialized (
    select d::date as day, n, d at time zone app.workspace_zone(p_workspace_id) as began
    -- The last one is only where the one before ends.
    from generate_series(p_from::timestamp, least(p_to, p_from + 366) + 1, interval '1 day') with ordinality s (d, n)
  ), bounds as materialized (
    select array_agg(began order by n) as began, min(began) as first, max(began) as last from days
  ), sums as materialized (
    select grouping(made_on, delivered_on, template_id, delivery_target) as kind, made_on, delivered_on, template_id, delivery_target,
      count(*) as count, count(delivered_at) as delivered, count(bulk_run_id) as from_lists, max(created_at) as last_at
    from (
      select d.*, width_bucket(created_at, (select began from bounds)) as made_on, width_bucket(delivered_at, (select began from bounds)) as delivered_on
      from public.patternly_generated_documents d
      where workspace_id = p_workspace_id and created_at >= (select first from bounds) and created_at < (select last from bounds)
    ) made
    group by grouping sets ((), (made_on), (delivered_on), (template_id), (delivery_target))
  )
  select jsonb_build_object(
    'kpis', (select jsonb_build_object('documents', count, 'delivered', delivered, 'from_lists', from_lists,
      'templates_used', (select count(template_id) from sums where kind = 13)) from sums where kind = 15),
    'days', (select jsonb_agg(jsonb_build_object('day', day, 'generated', coalesce(m.count, 0), 'delivered', coalesce(d.count, 0)) order by n)
      from days left join sums m on m.kind = 7 and m.made_on = n left join sums d on d.kind = 11 and d.delivered_on = n
      where n <= (select max(n) - 1 from days)),
    'templates', (select coalesce(jsonb_agg(to_jsonb(t) order by uses desc, template_title), '[]') from (
      select template_id, (select template_title from public.patternly_generated_documents d
          where d.workspace_id = p_workspace_id and d.template_id is not distinct from s.template_id and d.created_at = s.last_at limit 1) as template_title,
        count as uses, delivered, last_at as last_used_at
      from sums s where kind = 13 order by count desc, template_id limit 50) t),
    'targets', (select coalesce(jsonb_agg(jsonb_build_object('target', delivery_target, 'count', count) order by count desc, delivery_target), '[]')
      from sums where kind = 14 and delivery_target is not null))
$$;

select app.offer('public.patternly_insights(uuid,date,date)', 'authenticated');

create or replace function public.copy_patternly_template(p_source_id uuid, p_workspace_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_templates;
  v_listing public.patternly_listings;
  v_version public.patternly_template_versions;
  v_purchase_id uuid;
  v_copy_id uuid;
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) then
    raise exception 'Only editors add templates to a workspace.' using errcode = '42501';
  end if;
  select * into v from public.patternly_templates where id = p_source_id;
  select * into v_listing from public.patternly_listings where template_id = p_source_id;
  if v.workspace_id = p_workspace_id then
    v_purchase_id := v.purchase_id;
    v_version.body_tiptap := v.body_tiptap;
    v_version.variables := app.patternly_own_variables(v);
  elsif v.is_standard then v_version.body_tiptap := v.body_tiptap;
  elsif v_listing.template_id is null then raise exception 'This template isn’t there any more.' using errcode = '42501';
  else
    -- Nobody takes the money back while it is installed.
    select id into v_purchase_id from public.patternly_purchases
    where template_id = v.id and workspace_id = p_workspace_id and status = 'paid' for key share;
    if v_purchase_id is null and not app.patternly_is_entitled(v.id, p_workspace_id) then
      raise exception 'Buy this template before you install it.' using errcode = '42501', detail = 'unpaid';
    end if;
    select * into v_version from public.patternly_template_versions where id = v_listing.version_id;
    v := jsonb_populate_record(v, (to_jsonb(v_listing) - '{template_id,workspace_id}'::text[]));
  end if;
  insert into public.patternly_templates (workspace_id, slug, title, description, summary, category_id, jurisdiction_codes, languages, primary_language,
    body_tiptap, output_formats, signature_required, signature_party_keys, is_personal, tags, cover_image_url, estimated_minutes, difficulty,
    parent_template_id, purchase_id, created_by)
  values (p_workspace_id, left(regexp_replace(lower(v.slug), '\s+', '-', 'g'), 150) || '-copy-' || to_hex((extract(epoch from clock_timestamp()) * 1000)::bigint),
    -- The title stands on what is made of it, so a copy says that it is one only beside the original.
    case when exists (select from public.patternly_templates where workspace_id = p_workspace_id and title = v.title)
      then left(v.title, 290) || ' (Copy)' else v.title end, v.description, v.summary, v.category_id, v.jurisdiction_codes, v.languages, v.primary_language, v_version.body_tiptap,
    v.output_formats, v.signature_required, v.signature_party_keys, v.is_personal, v.tags, v.cover_image_url, v.estimated_minutes, v.difficulty,
    v.id, v_purchase_id, auth.uid())
  returning id into v_copy_id;
  insert into public.patternly_variables_registry
    (workspace_id, template_id, key, label, description, variable_type, validation, default_value, enum_options, category, created_by)
  select distinct on (r.key) p_workspace_id, v_copy_id, r.key, r.label, r.description, r.variable_type, r.validation, r.default_value, r.enum_options,
    coalesce(r.category, 'Own'), auth.uid()
  from jsonb_array_elements(app.list(v_version.variables)) with ordinality e (row, n)
  cross join lateral jsonb_populate_record(null::public.patternly_variables_registry, e.row) r
  order by r.key, n desc;
  if v_listing.template_id is not null and v_listing.workspace_id is distinct from p_workspace_id then
    insert into public.patternly_template_installs (source_template_id, installed_template_id, workspace_id, installed_by)
    values (p_source_id, v_copy_id, p_workspace_id, auth.uid());
  end if;
  return v_copy_id;
end $$;

select app.offer('public.copy_patternly_template(uuid,uuid)', 'authenticated');

create or replace function public.patternly_lineage(p_template_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  with recursive own as materialized (select app.my_workspaces() as mine), seen as not materialized (
    -- Of others, the title that curators saw.
    select id, case when t.workspace_id = any ((select mine from own)::uuid[]) or is_standard then t.title else l.title end as title, parent_template_id,
      is_published, is_standard, t.created_at
    from public.patternly_templates t left join public.patternly_listings l on l.template_id = t.id
    where t.workspace_id = any ((select mine from own)::uuid[]) or is_standard or l.template_id is not null
  ), up as (
    select s.*, 0 as step, array[s.id] as path from seen s where id = p_template_id
    union all
    select s.*, u.step + 1, u.path || s.id from up u join seen s on s.id = u.parent_template_id where u.step < 49 and s.id <> all (u.path)
  ), down as (
    select s.*, 0 as step, array[s.id] as path from seen s where id = p_template_id
    union all
    select s.*, d.step + 1, d.path || s.id from down d join seen s on s.parent_template_id = d.id where d.step < 5 and s.id <> all (d.path)
  )
  select jsonb_build_object(
    'ancestors', (select coalesce(jsonb_agg(to_jsonb(u) - '{step,path}'::text[] order by step desc), '[]') from up u where step > 0),
    'descendants', (select coalesce(jsonb_agg(to_jsonb(d) - '{step,path}'::text[] order by step, created_at, id), '[]') from (
      select * from down where step > 0 order by step, created_at, id limit 150) d))
  where exists (select from up)
$$;

select app.offer('public.patternly_lineage(uuid)', 'authenticated');

create or replace function public.settle_patternly_purchase(p_id uuid, p_facts jsonb) returns text language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_purchases;
  v_returned int := coalesce((p_facts ->> 'returned')::int, 0);
  v_is_second boolean;
  v_copies uuid[];
  v_template public.patternly_templates;
begin
  select * into v from public.patternly_purchases where id = p_id for update;
  if v.id is null then return null; end if;
  if p_facts ->> 'state' = 'ended' and v.status = 'open' then
    update public.patternly_purchases set status = 'ended' where id = v.id;
  end if;
  if p_facts ->> 'state' is distinct from 'paid' then return null; end if;
  if (p_facts ->> 'amount')::int <> v.price_minor or upper(p_facts ->> 'currency') <> v.currency then
    raise exception 'The payment for % is % %, and % % was asked for.', v.id, p_facts ->> 'amount', p_facts ->> 'currency', v.price_minor, v.currency;
  end if;

  if v.status in ('open', 'ended') then
    perform pg_advisory_xact_lock(hashtextextended(v.template_id::text || v.workspace_id, 0));
    v_is_second := v.template_id is null or exists (select from public.patternly_purchases
      where template_id = v.template_id and workspace_id = v.workspace_id and status in ('paid', 'refunding'));
    update public.patternly_purchases set status = case when v_is_second then 'refunded' else 'paid' end, paid_at = now(),
      payment_id = p_facts ->> 'payment', charge_id = p_facts ->> 'charge', refunded_at = case when v_is_second then now() end
    where id = v.id returning * into v;
    perform app.patternly_plan_payments();
    if v_is_second then return case when v_returned < v.price_minor then 'refund' end; end if;
    if v.seller_workspace_id is not null then
      insert into public.patternly_earnings (purchase_id, workspace_id, currency, gross_minor, royalty_minor)
      values (v.id, v.seller_workspace_id, v.currency, v.price_minor, v.royalty_minor) on conflict do nothing;
      select * into v_template from public.patternly_templates where id = v.template_id;
      perform app.notify(v_template, 'sold', array(
        select user_id from public.workspace_members where workspace_id = v.seller_workspace_id and role in ('owner', 'admin')),
        jsonb_build_object('notice', format('“%s” was sold', v_template.title), 'place', 'templates/insights/earnings'));
    end if;
  end if;

  -- The seller's part goes back with the buyer's money.
  update public.patternly_purchases set returned_minor = greatest(returned_minor, v_returned) where id = v.id returning * into v;
  update public.patternly_earnings set reversed_minor = case
      when v.status in ('refunding', 'refunded') or coalesce((p_facts ->> 'disputed')::boolean, false) then royalty_minor
    else least(royalty_minor, ceil(royalty_minor::numeric * v.returned_minor / v.price_minor)::int) end
  where purchase_id = v.id;
  if v.returned_minor >= v.price_minor and v.status <> 'refunded' then
    update public.patternly_purchases set status = 'refunded', refunded_at = now() where id = v.id;
    select array_agg(id) into v_copies from public.patternly_templates where purchase_id = v.id;
    delete from public.patternly_templates where id = any (v_copies);
  end if;
  return case when v.status in ('refunding', 'refunded') and v.returned_minor < v.price_minor then 'refund' end;
end $$;

select app.offer('public.settle_patternly_purchase(uuid,jsonb)', 'service_role');

create or replace function app.patternly_notice_kind(p_event text) returns text language sql immutable set search_path = '' as $$
  select case
    when p_event = 'approval_requested' then 'review_requested'
    when p_event like 'approv%' or p_event in ('rejected', 'changes_requested') then 'review_decided'
    when p_event in ('completed', 'failed') then 'list_finished'
    when p_event in ('published', 'publishing_refused') then 'published'
    else p_event end
$$;

create or replace function app.patternly_weigh_notice() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.patternly_notification_preferences;
begin
  select * into v from public.patternly_notification_preferences
  where user_id = new.user_id and event_type = app.patternly_notice_kind(new.event);
  if v.user_id is null then return new; end if;
  if v.email then
    perform public.schedule_work('patternly-notice-mail', jsonb_build_object('notice_id', new.id), now() + interval '3 minutes');
  elsif not v.in_app then return null;
  end if;
  -- It stays to be mailed, out of sight.
  if not v.in_app then new.snoozed_until := 'infinity'; end if;
  return new;
end $$;

create or replace function app.patternly_tell_of_comment() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_template public.patternly_templates;
begin
  select * into v_template from public.patternly_templates where id = new.template_id;
  perform app.happened(v_template, 'commented', array(
    select v_template.created_by
    union select user_id from public.patternly_comments where template_id = new.template_id and section_id is not distinct from new.section_id
    union select unnest(app.people_named(v_template.workspace_id, new.content))), jsonb_build_object(
    'notice', format('A comment on “%s”', v_template.title), 'message', left(new.content, 500)));
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.protect_personal('public.patternly_notification_preferences');
create trigger weigh_template_notice before insert on public.notices for each row
  when (new.app = 'juriva' and new.record_table like 'patternly\_%') execute function app.patternly_weigh_notice();
