-- Newsletters: what their authors' own tests overlooked.

-- Exports are the backend's files: a colleague could have put others in their place.
drop policy "heraldo-exports insert" on storage.objects;
drop policy "heraldo-exports update" on storage.objects;
drop policy "heraldo-exports delete" on storage.objects;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.heraldo_log_suppressed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_write_suppressed(c) from changed c;
  return null;
end $$;

create or replace function app.heraldo_write_suppressed(p public.heraldo_suppressions) returns void
language sql security definer set search_path = '' as $$
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, severity, subscriber_email, description, created_by)
  select p.workspace_id,
    case when p.reason = 'complaint' then 'complaint_received' when p.source = 'reader' then 'unsubscribe_processed' when p.reason like '%bounce' then 'bounce_suppression' else 'opt_out' end,
    case when p.reason = 'complaint' then 'complaint' when p.source = 'reader' then 'consent' else 'suppression' end,
    case when p.reason = 'complaint' then 'warning' else 'info' end, case p.entry_type when 'email' then p.value end,
    case when p.reason = 'complaint' then 'Reported a newsletter as spam, and gets none any more.' when p.source = 'reader' then 'Left by themselves, and gets no newsletter any more.'
      when p.reason like '%bounce' then 'The address doesn''t work, and is no longer written to.' else format('%s was put on the list of those who aren''t written to.', p.value) end, auth.uid()
  where coalesce(p.expires_at > now(), true)
$$;

create or replace function app.heraldo_log_lifted() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_write_lifted(c) from changed c;
  return null;
end $$;

create or replace function app.heraldo_write_lifted(p public.heraldo_suppressions) returns void
language sql security definer set search_path = '' as $$
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, subscriber_email, description, created_by)
  select id, 'opt_in', case when p.source = 'reader' then 'consent' else 'suppression' end, case p.entry_type when 'email' then p.value end,
    case when p.source = 'reader' then 'Came back by their own choice.' else format('%s can be written to again.', p.value) end, auth.uid()
  -- One that is being deleted itself takes everything along.
  from public.workspaces where id = p.workspace_id and coalesce(p.expires_at > now(), true)
$$;

create or replace function app.heraldo_log_moved() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_other constant boolean := (new.entry_type, new.value) is distinct from (old.entry_type, old.value);
  v_held constant boolean := coalesce(old.expires_at > now(), true);
  v_holds constant boolean := coalesce(new.expires_at > now(), true);
begin
  if v_is_other or v_held and not v_holds then perform app.heraldo_write_lifted(old); end if;
  if v_is_other or v_holds and not v_held or (new.source, new.reason) is distinct from (old.source, old.reason) then perform app.heraldo_write_suppressed(new); end if;
  return null;
end $$;

create or replace function app.heraldo_log_by_hand() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.unsubscribed_at is null then
    perform app.heraldo_write_lifted(app.heraldo_entry_for(new));
  else
    perform app.heraldo_write_suppressed(app.heraldo_entry_for(new));
  end if;
  return null;
end $$;

create or replace function app.heraldo_entry_for(p_reader public.heraldo_subscribers) returns public.heraldo_suppressions
language sql immutable set search_path = '' as $$
  select jsonb_populate_record(null::public.heraldo_suppressions, jsonb_build_object(
    'workspace_id', p_reader.workspace_id, 'entry_type', 'email', 'value', lower(p_reader.email), 'reason', 'manual', 'source', 'manual'))
$$;

create or replace function public.heraldo_reactivate(p_subscriber_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_reader public.heraldo_subscribers;
begin
  select * into v_reader from public.heraldo_subscribers where id = p_subscriber_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if exists (select from public.heraldo_suppressions where workspace_id = v_reader.workspace_id and entry_type = 'email' and value = lower(v_reader.email) and source = 'reader') then
    raise exception 'They left by themselves, and only they can come back.' using errcode = 'PT409';
  end if;
  delete from public.heraldo_suppressions where workspace_id = v_reader.workspace_id and entry_type = 'email' and value = lower(v_reader.email);
  if not found then perform app.heraldo_write_lifted(app.heraldo_entry_for(v_reader)); end if;
  update public.heraldo_subscribers set bounce_type = null, unsubscribed_at = null, lifecycle_stage = 'reactivated' where id = p_subscriber_id;
end $$;

select app.offer('public.heraldo_reactivate(uuid)', 'authenticated');

create or replace function app.heraldo_guard_identity() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_has_failed constant boolean := tg_op = 'UPDATE' and old.from_email = new.from_email and 'failed' in (old.status, new.status);
begin
  if not app.is_address(new.from_email) then raise exception '“%” is no e-mail address.', new.from_email using errcode = 'PT422'; end if;
  select 'verified', proven_at, 'email' into new.status, new.verified_at, new.verification_method
  from public.mail_senders where workspace_id = new.workspace_id and address = new.from_email and proven_at is not null;
  if not found then
    new.status := case when v_has_failed then 'failed' else 'pending' end;
    new.verified_at := null;
    new.verification_method := null;
  end if;
  if new.is_default then
    update public.heraldo_sender_identities set is_default = false where workspace_id = new.workspace_id and is_default and id <> new.id;
  end if;
  return new;
end $$;

create or replace function app.heraldo_keep_limit() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.heraldo_look_after_domains(new.workspace_id);
  elsif tg_op = 'DELETE' then
    update public.mail_senders set per_day = null where workspace_id = old.workspace_id and address = old.domain;
    -- Its plan leads nobody any more.
    update public.heraldo_warmup_plans set status = 'draft' where workspace_id = old.workspace_id and sender_domain = old.domain and status in ('active', 'paused');
  elsif tg_op = 'UPDATE' and new.daily_send_limit is distinct from old.daily_send_limit then
    insert into public.mail_senders (workspace_id, address, per_day) values (new.workspace_id, new.domain, new.daily_send_limit)
    on conflict (workspace_id, address) do update set per_day = excluded.per_day;
    perform public.wake_mail();
  end if;
  return null;
end $$;

create or replace function app.heraldo_plan_warmup(p_workspace_id uuid, p_day date) returns void language sql set search_path = '' as $$
  select public.schedule_work('heraldo-domains', jsonb_build_object('workspace_id', p_workspace_id), p_day::timestamp at time zone 'UTC', p_workspace_id || ' on ' || p_day)
$$;

create or replace function app.heraldo_tell_trust() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_lost constant text := concat_ws(', ', case when old.spf_status = 'pass' and new.spf_status = 'fail' then 'SPF' end,
    case when old.dkim_status = 'pass' and new.dkim_status = 'fail' then 'DKIM' end, case when old.dmarc_status = 'pass' and new.dmarc_status = 'fail' then 'DMARC' end);
begin
  perform app.heraldo_notify(new.workspace_id, 'reputation_drop', new.domain || ': trouble with your mail',
    format('Receivers can no longer tell that its mail is yours: %s fails. Look at the domain''s DNS records.', v_lost)) where v_lost <> '';
  return null;
end $$;

create or replace function app.heraldo_few_domains() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.heraldo_domain_reputation where workspace_id in (select workspace_id from added) group by workspace_id having count(*) > 50) then
    raise exception 'A workspace has 50 domains at most.' using errcode = 'PT409';
  end if;
  return null;
end $$;

create or replace function app.heraldo_follow_plan() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    update public.heraldo_domain_reputation set warmup_status = 'warming' where plan_id = old.id and warmup_status = 'paused';
    perform app.heraldo_look_after_domains(old.workspace_id) from public.workspaces where id = old.workspace_id;
    return null;
  end if;
  insert into public.heraldo_domain_reputation (workspace_id, domain)
  select new.workspace_id, new.sender_domain where new.status = 'active' on conflict do nothing;
  if tg_op = 'UPDATE' and new.status = 'active' and old.status <> 'active' then
    update public.heraldo_warmup_plans set judged_from = now() where id = new.id;
  end if;
  perform app.heraldo_look_after_domains(new.workspace_id) where new.status <> 'draft';
  perform app.heraldo_plan_warmup(new.workspace_id, new.start_date) where new.status = 'active';
  return null;
end $$;

create or replace function app.heraldo_domain_counts(p_workspace_id uuid, p_domain text, p_from timestamptz) returns jsonb
language sql stable set search_path = '' as $$
  with campaign as (
    select campaign_id, sum(sent) as sent, sum(bounced) as bounced, sum(complained) as complained
    from public.heraldo_counts where workspace_id = p_workspace_id and at >= p_from group by 1
  )
  select jsonb_build_object('sent', coalesce(sum(sent), 0), 'bounced', coalesce(sum(bounced), 0), 'complained', coalesce(sum(complained), 0))
  from campaign c where p_domain = (
    select split_part(lower(m.from_email), '@', 2) from public.heraldo_sends s join public.mail_letters l on l.id = s.id join public.mailings m on m.id = l.mailing_id
    where s.campaign_id = c.campaign_id limit 1)
$$;

create or replace function public.heraldo_keep_domain(p_id uuid, p_domain jsonb, p_plan jsonb default null, p_trouble text[] default '{}') returns void
language plpgsql set search_path = '' as $$
declare v_domain public.heraldo_domain_reputation;
begin
  select * into v_domain from public.heraldo_domain_reputation where id = p_id for update;
  if not found then return; end if;
  v_domain := jsonb_populate_record(v_domain, p_domain);
  update public.heraldo_domain_reputation set reputation_score = v_domain.reputation_score, spf_status = v_domain.spf_status, dkim_status = v_domain.dkim_status,
    dmarc_status = v_domain.dmarc_status, blacklist_count = v_domain.blacklist_count, blacklists = v_domain.blacklists, checked_at = v_domain.checked_at,
    warmup_status = v_domain.warmup_status, warmup_started_at = v_domain.warmup_started_at, warmup_day = v_domain.warmup_day, warmup_on = v_domain.warmup_on,
    plan_id = v_domain.plan_id, daily_send_limit = v_domain.daily_send_limit where id = p_id;
  update public.heraldo_warmup_plans set status = coalesce(p_plan ->> 'status', status), day_logs = coalesce(p_plan -> 'day_logs', day_logs)
  where id = (p_plan ->> 'id')::uuid and workspace_id = v_domain.workspace_id;
  perform app.heraldo_plan_warmup(v_domain.workspace_id, (now() at time zone 'UTC')::date + 1) where v_domain.warmup_status = 'warming';
  perform app.heraldo_notify(v_domain.workspace_id, 'reputation_drop', v_domain.domain || ': trouble with your mail', trouble) from unnest(p_trouble) trouble;
end $$;

select app.offer('public.heraldo_keep_domain(uuid,jsonb,jsonb,text[])', 'service_role');

create or replace function public.heraldo_touchpoints(p_workspace_id uuid, p_kinds text[], p_before timestamptz default null, p_most int default 200)
returns table (
  kind text, at timestamptz, subscriber_id uuid, email text, campaign_id uuid, campaign_name text, channel text, about text, device text, country text
) language sql stable set search_path = '' as $$
  with touch as (
    (select 'sent' as kind, sent_at as at, subscriber_id, email, campaign_id, null as about, null as device, null as country from public.heraldo_sends
      where 'sent' = any (p_kinds) and workspace_id = p_workspace_id and sent_at < coalesce(p_before, 'infinity') order by sent_at desc limit least(p_most, 500))
    union all
    (select 'delivered', sent_at, subscriber_id, email, campaign_id, null, null, null from public.heraldo_sends
      where 'delivered' = any (p_kinds) and workspace_id = p_workspace_id and sent_at < coalesce(p_before, 'infinity') and delivered_at is not null order by sent_at desc limit least(p_most, 500))
    union all
    (select 'opened', opened_at, subscriber_id, null, campaign_id, null, device, country from public.heraldo_open_events
      where 'opened' = any (p_kinds) and workspace_id = p_workspace_id and opened_at < coalesce(p_before, 'infinity') order by opened_at desc limit least(p_most, 500))
    union all
    (select 'clicked', clicked_at, subscriber_id, null, campaign_id, url, device, country from public.heraldo_link_clicks
      where 'clicked' = any (p_kinds) and workspace_id = p_workspace_id and clicked_at < coalesce(p_before, 'infinity') order by clicked_at desc limit least(p_most, 500))
    union all
    (select 'bounced', bounced_at, subscriber_id, email, campaign_id, null, null, null from public.heraldo_sends
      where 'bounced' = any (p_kinds) and workspace_id = p_workspace_id and bounced_at < coalesce(p_before, 'infinity') order by bounced_at desc limit least(p_most, 500))
    union all
    (select case when complained_at is null then 'unsubscribed' else 'complained' end, coalesce(unsubscribed_at, complained_at), subscriber_id, email, campaign_id, null, null, null from public.heraldo_sends
      where p_kinds && '{unsubscribed,complained}' and workspace_id = p_workspace_id and coalesce(unsubscribed_at, complained_at) < coalesce(p_before, 'infinity')
      order by coalesce(unsubscribed_at, complained_at) desc limit least(p_most, 500))
    union all
    (select 'bought', occurred_at, subscriber_id, email, campaign_id, concat_ws(' ', amount, currency), null, null from public.heraldo_events
      where 'bought' = any (p_kinds) and workspace_id = p_workspace_id and occurred_at < coalesce(p_before, 'infinity') and amount is not null order by occurred_at desc limit least(p_most, 500))
    union all
    (select 'joined', joined_at, subscriber_id, null, null, f.name, null, null from public.heraldo_audience_subscribers a join public.heraldo_forms f on f.id = a.form_id
      where 'joined' = any (p_kinds) and a.workspace_id = p_workspace_id and joined_at < coalesce(p_before, 'infinity') order by joined_at desc limit least(p_most, 500))
  )
  select t.kind, t.at, t.subscriber_id, coalesce(r.email, t.email), t.campaign_id, c.name, c.channel, t.about, t.device, t.country
  from (select * from touch where kind = any (p_kinds) order by at desc limit least(p_most, 500)) t
  left join public.heraldo_campaigns c on c.id = t.campaign_id left join public.heraldo_subscribers r on r.id = t.subscriber_id order by t.at desc
$$;

select app.offer('public.heraldo_touchpoints(uuid,text[],timestamp with time zone,integer)', 'authenticated');

create or replace function public.heraldo_rank_readers(
  p_workspace_id uuid, p_by text default 'score', p_group text default null, p_search text default '', p_from int default 0, p_most int default 100
) returns table (reader jsonb, total int) language plpgsql stable set search_path = '' as $$
declare
  v_search constant text := lower(trim(p_search));
  v_found uuid[];
  v_where text := 'f.workspace_id = $1 and f.grade is not null and ($2 is null or $2 in (f.grade, f.segment, f.risk_level))';
  v_total int;
begin
  if v_search <> '' then
    -- A value, not a question within the question: of those, one is compared with the next.
    v_found := array(select id from public.heraldo_subscribers where workspace_id = p_workspace_id
      and strpos(lower(concat_ws(' ', email, first_name, last_name)), v_search) > 0);
    v_where := v_where || ' and f.subscriber_id = any ($3)';
  end if;
  execute format('select count(*) from public.heraldo_reader_figures f where %s', v_where) into v_total using p_workspace_id, p_group, v_found;
  return query execute format($f$
    select to_jsonb(f) - 'workspace_id' || jsonb_build_object('email', r.email, 'first_name', r.first_name, 'last_name', r.last_name), $6
    from (select f.subscriber_id, row_number() over () as place from (
      select f.subscriber_id from public.heraldo_reader_figures f where %s order by %s, f.subscriber_id offset $4 limit $5) f) page
    join public.heraldo_reader_figures f using (subscriber_id) join public.heraldo_subscribers r on r.id = f.subscriber_id order by page.place $f$,
    v_where, case p_by when 'risk' then 'f.risk desc nulls last' when 'frequency' then 'f.frequency desc' else 'f.score desc' end)
  using p_workspace_id, p_group, v_found, p_from, least(p_most, 500), v_total;
end $$;

select app.offer('public.heraldo_rank_readers(uuid,text,text,text,integer,integer)', 'authenticated');

create or replace function app.heraldo_plan_export() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if (select count(*) from public.heraldo_exports where workspace_id = new.workspace_id and status in ('pending', 'processing')) > 10 then
    raise exception 'Ten files are being written already. Wait until they are done.' using errcode = 'PT409';
  end if;
  perform public.schedule_work('heraldo-export', jsonb_build_object('export_id', new.id), now(), new.id::text);
  return null;
end $$;

create or replace function app.heraldo_drop_export() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('heraldo-remove-export', jsonb_build_object('folder', old.workspace_id || '/' || old.id), now() + interval '1 minute');
  return null;
end $$;

create or replace function app.heraldo_begin_test(p_job public.heraldo_send_jobs, p_campaign public.heraldo_campaigns) returns void
language plpgsql set search_path = '' as $$
declare
  v_config constant jsonb := p_campaign.ab_config;
  v_subjects constant text[] := app.heraldo_tried_subjects(p_campaign);
  v_test public.heraldo_ab_tests;
begin
  if coalesce(array_length(v_subjects, 1), 0) < 2 then return; end if;
  insert into public.heraldo_ab_tests (workspace_id, campaign_id, job_id, name, winner_criteria, test_sample_percent, test_duration_hours)
  values (p_job.workspace_id, p_campaign.id, p_job.id, p_campaign.name, case v_config ->> 'criteria' when 'click_rate' then 'click_rate' else 'open_rate' end,
    coalesce((v_config ->> 'sample_percent')::numeric, 50)::int, coalesce((v_config ->> 'hours')::numeric, 4)::int) returning * into v_test;
  insert into public.heraldo_ab_variants (workspace_id, test_id, variant_label, subject)
  select p_job.workspace_id, v_test.id, chr(64 + n::int), subject from unnest(v_subjects) with ordinality e (subject, n);
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, footer, pictures)
  select v.id, m.workspace_id, m.app, m.can_leave, m.is_automatic, m.is_followed, m.from_name, m.from_email, m.reply_to, v.subject, m.html, m.footer, m.pictures
  from public.heraldo_ab_variants v join public.mailings m on m.id = p_job.id where v.test_id = v_test.id;
  update public.heraldo_send_jobs set last_subscriber = gen_random_uuid(),
    test_left = greatest(array_length(v_subjects, 1), ceil(total_recipients * v_test.test_sample_percent / 100.0)) where id = p_job.id;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger log_changed after update on public.heraldo_suppressions for each row execute function app.heraldo_log_moved();
create trigger drop_file after delete on public.heraldo_exports for each row execute function app.heraldo_drop_export();
create trigger few_domains after insert on public.heraldo_domain_reputation referencing new table as added
  for each statement execute function app.heraldo_few_domains();
create trigger tell_trust after update of spf_status, dkim_status, dmarc_status on public.heraldo_domain_reputation
  for each row execute function app.heraldo_tell_trust();
create trigger log_by_hand after update of unsubscribed_at on public.heraldo_subscribers for each row
  when (current_user = 'authenticated' and (old.unsubscribed_at is null) <> (new.unsubscribed_at is null)) execute function app.heraldo_log_by_hand();
