-- Pictures that travel with each letter, where readers couldn't load them from here.
alter table public.mailings add column pictures jsonb;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function heraldo_import_rows(uuid,uuid,jsonb,text[],text,jsonb,uuid);

create or replace function public.heraldo_begin_job(p_job_id uuid, p_mailing jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_gap text;
begin
  select * into v_job from public.heraldo_send_jobs where id = p_job_id and status = 'queued' for update;
  if not found then return; end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id for update;
  -- Planned days ago: it may have changed since.
  v_gap := app.heraldo_gap(v_campaign);
  if v_gap is not null then
    perform public.heraldo_fail_job(p_job_id, v_gap);
    return;
  end if;

  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, has_more, from_name, from_email, reply_to, subject, html, footer, pictures)
  select p_job_id, v_job.workspace_id, 'heraldo', true, true, true, true, from_name, from_email, reply_to, v_campaign.subject, html, footer, pictures
  from jsonb_populate_record(null::public.mailings, p_mailing);
  update public.heraldo_send_jobs set status = 'sending', started_at = now(), total_recipients = app.heraldo_count_readers(v_campaign) where id = p_job_id;
  update public.heraldo_campaigns set status = 'sending' where id = v_job.campaign_id;
  perform app.heraldo_end_plan(v_job.campaign_id, true);
  perform public.wake_mail();
end $$;

select app.offer('public.heraldo_begin_job(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_reader_history(p_workspace_id uuid) returns table (
  id uuid, email text, first_name text, last_name text, sends int, opens int, clicks int, last_engaged_at timestamptz,
  first_half numeric, second_half numeric
) language sql stable set search_path = '' as $$
  with latest as (
    select subscriber_id, max(sent_at) as sent_at
    from (select subscriber_id, sent_at from public.heraldo_sends
      where workspace_id = p_workspace_id and sent_at is not null order by sent_at desc limit 2000) s
    where subscriber_id is not null group by 1 order by 2 desc limit 500
  ), placed as (
    select s.*, row_number() over (partition by s.subscriber_id order by s.sent_at, s.id) as place, count(*) over (partition by s.subscriber_id) as n
    from latest join public.heraldo_sends s on s.subscriber_id = latest.subscriber_id where s.sent_at is not null
  )
  select r.id, r.email, r.first_name, r.last_name, count(*)::int, count(opened_at)::int, count(clicked_at)::int, max(coalesce(clicked_at, opened_at)),
    avg((opened_at is not null)::int) filter (where place <= n / 2), avg((opened_at is not null)::int) filter (where place > n / 2)
  from placed join public.heraldo_subscribers r on r.id = placed.subscriber_id
  where r.unsubscribed_at is null group by r.id
$$;

select app.offer('public.heraldo_reader_history(uuid)', 'authenticated');

create or replace function public.heraldo_shared_readers(p_workspace_id uuid) returns table (audience_a uuid, audience_b uuid, shared int)
language sql stable set search_path = '' as $$
  select a.audience_id, b.audience_id, count(*)::int
  from public.heraldo_audience_subscribers a
  join public.heraldo_audience_subscribers b on b.subscriber_id = a.subscriber_id and b.audience_id > a.audience_id
  where a.workspace_id = p_workspace_id group by 1, 2
$$;

select app.offer('public.heraldo_shared_readers(uuid)', 'authenticated');

create or replace function public.heraldo_import_rows(
  p_workspace_id uuid, p_job jsonb, p_columns text[], p_mode text, p_rows jsonb, p_job_id uuid default null, p_audience_id uuid default null
) returns table (job_id uuid, imported int, updated int) language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_imported int;
  v_updated int;
  v_audience public.heraldo_audiences;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can import readers.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_rows) > 500 then raise exception 'These are too many rows at once.' using errcode = 'PT413'; end if;
  job_id := p_job_id;
  if job_id is null then
    insert into public.heraldo_import_jobs (workspace_id, name, source, file_name, file_size, audience_name, tag_imports, total_rows, created_by)
    select p_workspace_id, coalesce(name, file_name, 'Import'), coalesce(source, 'csv'), file_name, coalesce(file_size, 0),
      (select a.name from public.heraldo_audiences a where a.id = p_audience_id), coalesce(tag_imports, '{}'), coalesce(total_rows, 0), auth.uid()
    from jsonb_populate_record(null::public.heraldo_import_jobs, p_job) returning id into job_id;
  elsif not exists (select from public.heraldo_import_jobs where id = p_job_id and workspace_id = p_workspace_id and status = 'processing') then
    raise exception 'This import has ended.' using errcode = 'PT409';
  end if;

  with row as (
    select * from jsonb_to_recordset(p_rows) as r (email text, first_name text, last_name text, phone text, tags text[], custom_fields jsonb)
  ), changed as (
    update public.heraldo_subscribers s set
      first_name = case when 'first_name' = any (p_columns) and (p_mode = 'overwrite' or row.first_name <> '') then nullif(row.first_name, '') else s.first_name end,
      last_name = case when 'last_name' = any (p_columns) and (p_mode = 'overwrite' or row.last_name <> '') then nullif(row.last_name, '') else s.last_name end,
      phone = case when 'phone' = any (p_columns) and (p_mode = 'overwrite' or row.phone <> '') then nullif(row.phone, '') else s.phone end,
      tags = case when p_mode = 'overwrite' and 'tags' = any (p_columns) then coalesce(row.tags, '{}')
        else s.tags || array(select t from unnest(row.tags) t where t <> all (s.tags)) end,
      custom_fields = s.custom_fields || coalesce(row.custom_fields, '{}')
    from row where s.workspace_id = p_workspace_id and lower(s.email) = row.email and p_mode <> 'skip'
    returning s.id
  ), added as (
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields)
    select p_workspace_id, email, nullif(first_name, ''), nullif(last_name, ''), nullif(phone, ''), coalesce(tags, '{}'), coalesce(custom_fields, '{}')
    from row where not exists (select from public.heraldo_subscribers s where s.workspace_id = p_workspace_id and lower(s.email) = row.email)
    on conflict do nothing returning id
  )
  select (select count(*) from added), (select count(*) from changed), array(select id from added union all select id from changed)
  into v_imported, v_updated, v_ids;

  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    -- Also those who were here before, which the way of the import doesn't change.
    perform app.heraldo_join(v_audience, array(
      select s.id from public.heraldo_subscribers s join jsonb_to_recordset(p_rows) as r (email text) on lower(s.email) = r.email
      where s.workspace_id = p_workspace_id)) where v_audience.id is not null;
  end if;
  imported := v_imported + v_updated;
  updated := v_updated;
  update public.heraldo_import_jobs j set imported = j.imported + v_imported + v_updated, updated = j.updated + v_updated,
    duplicates = j.duplicates + jsonb_array_length(p_rows) - v_imported - v_updated where id = job_id;
  return next;
end $$;

select app.offer('public.heraldo_import_rows(uuid,jsonb,text[],text,jsonb,uuid,uuid)', 'authenticated');

create or replace function public.heraldo_tags(p_workspace_id uuid) returns table (name text, subscriber_count int)
language sql stable set search_path = '' as $$
  select tag, count(*)::int from public.heraldo_subscribers, unnest(tags) tag
  where workspace_id = p_workspace_id group by tag order by 2 desc, 1 limit 1000
$$;

select app.offer('public.heraldo_tags(uuid)', 'authenticated');

create or replace function public.heraldo_change_tag(p_workspace_id uuid, p_from text, p_to text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := nullif(trim(p_to), '');
  v_count int;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can do that.' using errcode = '42501';
  end if;
  if v_to = p_from then return 0; end if;
  update public.heraldo_subscribers set tags = case when v_to is null or v_to = any (tags) then array_remove(tags, p_from) else array_replace(tags, p_from, v_to) end
  where id in (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_from] limit 300);
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.heraldo_change_tag(uuid,text,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
