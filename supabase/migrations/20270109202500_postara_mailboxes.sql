-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function postara_end_round(uuid,timestamp with time zone,integer);

create or replace function public.postara_may(p_account_id uuid, p_right text) returns boolean language sql stable set search_path = '' as $$
  select p_account_id = any (app.postara_mine(p_right))
$$;

select app.offer('public.postara_may(uuid,text)', 'authenticated');

create or replace function public.postara_look_again(p_account_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.postara_look_at(p_account_id, now())
$$;

select app.offer('public.postara_look_again(uuid)', 'service_role');

create or replace function app.postara_operator_sql(p_name text, p_value text) returns text language plpgsql stable set search_path = '' as $$
declare
  v constant text := lower(trim(p_value));
  v_size constant text := substring(v from '(\d{1,15})$');
  v_mail constant text := 'exists (select from public.postara_messages m where m.thread_id = t.id and %s)';
begin
  if v = '' then return 'true'; end if;
  return case p_name
    when 'from' then format('strpos(people_text, %L) > 0', v)
    -- By their words first: nobody waits until all heads were looked through.
    when 'to' then format('id in (select m.thread_id from public.postara_messages m where m.words @@ %L::tsquery and strpos(lower(m.to::text || m.cc::text), %L) > 0)',
      app.postara_query(v), v)
    when 'subject' then format('strpos(lower(subject), %L) > 0', v)
    when 'label' then format('exists (select from unnest(labels) l where lower(l) = %L)', v)
    when 'category' then format('lower(category) = %L', v)
    when 'is' then case v when 'unread' then 'not is_read' when 'read' then 'is_read' when 'starred' then 'is_starred' when 'snoozed' then 'is_snoozed'
      when 'archived' then 'is_archived' when 'trashed' then 'is_trashed' else 'true' end
    when 'has' then case when v in ('attachment', 'attachments', 'file') then 'has_files'
      when v = 'link' then format(v_mail, 'm.body_text ~* ''https?://''')
      when v = 'image' then 'has_files and ' || format(v_mail, 'jsonb_path_exists(m.attachments, ''$[*] ? (@.content_type like_regex "^image/" flag "i")'')')
      else 'true' end
    when 'after' then coalesce(format('last_message_at >= %L::timestamptz', app.read_moment(trim(p_value))), 'true')
    when 'before' then coalesce(format('last_message_at < %L::timestamptz', app.read_moment(trim(p_value))), 'true')
    when 'larger' then coalesce(format('size_bytes >= %s', v_size), 'true')
    when 'smaller' then coalesce(format('size_bytes > 0 and size_bytes < %s', v_size), 'true')
    when 'size' then coalesce(case left(v, 1) when '>' then 'size_bytes > ' when '<' then 'size_bytes > 0 and size_bytes < ' when '=' then 'size_bytes = '
      else 'size_bytes >= ' end || v_size, 'true')
    else 'true' end;
end $$;

create or replace function public.postara_end_round(p_account_id uuid, p_there int, p_began timestamptz default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  with gone as (
    delete from public.postara_messages where account_id = p_account_id and gone_at < p_began returning thread_id
  ) select array_agg(distinct thread_id) into v_threads from gone;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
  update public.postara_accounts a set looked_at = now(), error = null, mails_there = coalesce(p_there, mails_there),
    mails_here = (select count(*) from public.postara_places p join public.postara_folders f on f.id = p.folder_id where f.account_id = a.id)
  where id = p_account_id and (mails_here < mails_there or mails_there <> p_there or error is not null or looked_at is null or looked_at < now() - interval '1 minute');
end $$;

select app.offer('public.postara_end_round(uuid,integer,timestamp with time zone)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
