-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.lock_table(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('alter table %s enable row level security', p_table);
  execute format('revoke all on %s from anon', p_table);
  execute format('grant select, insert, update, delete on %s to authenticated', p_table);
  execute format('grant all on %s to service_role', p_table);
  perform app.stamp(p_table);
  perform app.make_tokens(p_table);
  perform app.keep_former(p_table);
  perform app.keep_in_place(p_table);
  perform app.keep_days_readable(p_table);
  perform app.limit_time(p_table);
end $$;

create or replace function app.keep_days_readable(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_readable constant text := (
    select string_agg(format('%I between ''0001-01-01'' and ''9999-12-31''', attname), ' and ') from pg_attribute
    where attrelid = p_table and attnum > 0 and not attisdropped and atttypid in ('date'::regtype, 'timestamptz'::regtype));
begin
  execute format('alter table %s drop constraint if exists days_readable', p_table);
  if v_readable is null then return; end if;
  execute format('alter table %s add constraint days_readable check (%s) not valid', p_table, v_readable);
end $$;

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
  if not v.in_app then new.snoozed_until := '9999-12-31'; end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

update public.notices set snoozed_until = '9999-12-31' where snoozed_until = 'infinity';

-- A year typed wrong (12027) would keep its row from every change, and what changes many rows from all of them.
do $$
declare v record;
begin
  for v in select tgrelid::regclass as t, string_agg(format(
      '%1$I = case when %1$I > ''9999-12-31'' then ''9999-12-31'' when %1$I < ''0001-01-01'' then ''0001-01-01'' else %1$I end', attname), ', ') as readable,
      string_agg(format('%I not between ''0001-01-01'' and ''9999-12-31''', attname), ' or ') as odd
    from pg_trigger join pg_attribute on attrelid = tgrelid and attnum > 0 and not attisdropped and attgenerated = '' and atttypid in ('date'::regtype, 'timestamptz'::regtype)
    where tgname = 'in_time' group by tgrelid
  loop
    execute format('alter table %s disable trigger user', v.t);
    begin
      execute format('update %s set %s where %s', v.t, v.readable, v.odd);
    exception when integrity_constraint_violation then
      raise warning 'Some days in % stay as they are: %', v.t, sqlerrm;
    end;
    execute format('alter table %s enable trigger user', v.t);
  end loop;
end $$;
select app.keep_days_readable(t) from (select tgrelid::regclass as t from pg_trigger where tgname = 'in_time') locked;
