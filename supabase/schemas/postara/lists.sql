-- What somebody looks for: each word may go on, and words in quotation marks stand side by side.
create or replace function app.postara_query(p_text text) returns tsquery language plpgsql immutable set search_path = '' as $$
declare
  v_part text[];
  v_query tsquery := '';
  v_next tsquery;
  v_word text;
begin
  for v_part in select regexp_matches(left(p_text, 500), '"([^"]+)"|([^\s"]+)', 'g') loop
    v_next := '';
    if v_part[1] is not null or app.postara_runs_on(v_part[2]) then v_next := phraseto_tsquery('simple', app.postara_plain(coalesce(v_part[1], v_part[2])));
    else
      for v_word in select w from regexp_split_to_table(trim(app.postara_plain(v_part[2])), '\s+') w where w <> '' loop
        v_next := v_next && to_tsquery('simple', '''' || v_word || ''':*');
      end loop;
    end if;
    v_query := v_query && v_next;
  end loop;
  return v_query;
end $$;

-- The threads that a folder shows.
create or replace function app.postara_folder_sql(p_folder text) returns text language sql immutable set search_path = '' as $$
  select case p_folder
    when 'inbox' then 'not (is_archived or is_trashed or is_junk or is_snoozed)'
    when 'starred' then 'is_starred and not is_trashed'
    when 'snoozed' then 'is_snoozed and not is_trashed'
    when 'archive' then 'is_archived and not is_trashed and not is_junk and has_received'
    when 'trash' then 'is_trashed'
    when 'junk' then 'is_junk'
    when 'sent' then 'has_sent and not is_trashed'
    when 'reminders' then 'remind_at is not null and not is_trashed'
    when 'drafts' then 'false'
    else 'not is_trashed and not is_junk' end
$$;

create or replace function app.postara_filter_sql(p_filter text) returns text language sql immutable set search_path = '' as $$
  select case p_filter when 'unread' then 'not is_read' when 'starred' then 'is_starred' when 'attachments' then 'has_files'
    when 'replies' then 'message_count > 1' when 'snoozed' then 'is_snoozed' when 'important' then 'ai_priority in (''important'', ''urgent'')' else 'true' end
$$;

-- One operator of the search field, such as "from:ann"; what isn't known holds for all.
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

-- A part of a list: p_wish names the folder, and may hold a category, a label, quick filters, words and operators. What comes
-- after a thread is read on with its time and id. Among 200,000 threads only a condition that stands there as it is finds its index.
create or replace function public.postara_list(
  p_account_id uuid, p_wish jsonb, p_before timestamptz default null, p_before_id uuid default null, p_limit int default 100
) returns setof public.postara_threads language plpgsql stable security definer set search_path = '' as $$
declare
  v_where text[] := array[format('account_id = %L', p_account_id), app.postara_folder_sql(p_wish ->> 'folder')];
  v_query constant tsquery := app.postara_query(coalesce(p_wish ->> 'words', ''));
begin
  perform app.postara_require(p_account_id, 'read');
  if p_account_id <> all (app.postara_mine('own')) then v_where := v_where || 'not is_private'::text; end if;
  if p_wish ->> 'category' is not null then v_where := v_where || format('coalesce(category, ''primary'') = %L', p_wish ->> 'category'); end if;
  if p_wish ->> 'label' is not null then v_where := v_where || format('labels <> ''{}'' and labels @> %L', array[p_wish ->> 'label']); end if;
  v_where := v_where || array(select app.postara_filter_sql(f) from jsonb_array_elements_text(app.list(p_wish -> 'filters')) f);
  v_where := v_where || array(select app.postara_operator_sql(lower(key), value) from jsonb_each_text(case when jsonb_typeof(p_wish -> 'operators') = 'object' then p_wish -> 'operators' else '{}' end) limit 20);
  if numnode(v_query) > 0 then
    v_where := v_where || format('id in (select thread_id from (select thread_id from public.postara_messages where account_id = %L and words @@ %L::tsquery
      order by sent_at desc limit 2000) m)', p_account_id, v_query);
  end if;
  if p_before is not null then v_where := v_where || format('(listed_at, id) < (%L::timestamptz, %L::uuid)', p_before, p_before_id); end if;
  -- Pinned ones stand above all others, however old they are. Words are looked up once.
  if numnode(v_query) = 0 then
    if p_before is null then
      return query execute format('select * from public.postara_threads t where is_pinned and %s order by listed_at desc, id desc limit 50', array_to_string(v_where, ' and '));
    end if;
    v_where := v_where || 'not is_pinned'::text;
  end if;
  return query execute format('select * from public.postara_threads t where %s order by listed_at desc, id desc limit %s',
    array_to_string(v_where, ' and '), greatest(1, least(p_limit, 500)));
end $$;
select app.offer('public.postara_list(uuid,jsonb,timestamp with time zone,uuid,integer)', 'authenticated');

-- What stands beside the folders, and how many of a folder pass each quick filter.
create or replace function public.postara_counts(p_account_id uuid, p_folder text default 'inbox') returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_filters jsonb;
  v_seen constant text := case when p_account_id = any (app.postara_mine('own')) then 'true' else 'not is_private' end;
  v_folders jsonb;
begin
  perform app.postara_require(p_account_id, 'read');
  -- Of the newest: nobody reads a number of six digits.
  execute format('select jsonb_build_object(''unread'', count(*) filter (where not is_read), ''starred'', count(*) filter (where is_starred),
    ''attachments'', count(*) filter (where has_files), ''replies'', count(*) filter (where message_count > 1), ''snoozed'', count(*) filter (where is_snoozed),
    ''important'', count(*) filter (where ai_priority in (''important'', ''urgent'')))
    from (select * from public.postara_threads where account_id = $1 and %s and %s order by listed_at desc limit 10000) t', app.postara_folder_sql(p_folder), v_seen)
  into v_filters using p_account_id;
  execute format('select jsonb_build_object(
    ''inbox'', (select count(*) from (select from public.postara_threads where account_id = $1 and not (is_archived or is_trashed or is_junk or is_snoozed) and not is_read and %1$s limit 10000) t),
    ''snoozed'', (select count(*) from public.postara_threads where account_id = $1 and is_snoozed and not is_trashed and %1$s),
    ''reminders'', (select count(*) from public.postara_threads where account_id = $1 and remind_at <= now() and not is_trashed and %1$s))', v_seen)
  into v_folders using p_account_id;
  return jsonb_build_object('filters', v_filters, 'folders', v_folders || jsonb_build_object(
    -- One that was sent for later stands in the outbox.
    'drafts', (select count(*) from public.postara_drafts d where account_id = p_account_id and created_by = auth.uid() and not exists (
      select from public.postara_scheduled_sends s where s.account_id = p_account_id and s.draft_id = d.id and s.status in ('queued', 'sending'))),
    'outbox', (select count(*) from public.postara_scheduled_sends where account_id = p_account_id and status in ('failed', 'uncertain')
      and (created_by = auth.uid() or v_seen = 'true'))));
end $$;
select app.offer('public.postara_counts(uuid,text)', 'authenticated');

-- The threads with these words in some mailboxes, best first: of the newest thousand mails that have them.
create or replace function app.postara_search(p_accounts uuid[], p_query text, p_limit int)
returns table (account_id uuid, thread_id uuid, rank real, matched_message_id uuid) language plpgsql stable security definer set search_path = '' as $$
declare v_query constant tsquery := app.postara_query(p_query);
begin
  if numnode(v_query) = 0 then return; end if;
  return query execute format('select account_id, thread_id, rank, id from (
      select distinct on (thread_id) account_id, thread_id, id, sent_at,
        (ts_rank(words, %1$L::tsquery) / (1 + extract(epoch from now() - sent_at) / 31557600))::real as rank
      from (select * from public.postara_messages where account_id = any ($1) and words @@ %1$L::tsquery
        and (not is_private or account_id = any ($2)) order by sent_at desc limit 1000) m
      order by thread_id, rank desc
    ) t order by rank desc, sent_at desc limit %2$s', v_query, greatest(1, least(p_limit, 200)))
  using p_accounts, app.postara_mine('own');
end $$;

create or replace function public.search_postara_threads(p_account_id uuid, p_query text, p_limit int default 50)
returns table (thread_id uuid, rank real, matched_message_id uuid) language sql stable set search_path = '' as $$
  select s.thread_id, s.rank, s.matched_message_id
  from app.postara_search(array(select a from unnest(app.postara_mine()) a where a = p_account_id), p_query, p_limit) s
$$;
select app.offer('public.search_postara_threads(uuid,text,integer)', 'authenticated');

create or replace function public.search_postara_threads_all(p_query text, p_limit int default 50)
returns table (account_id uuid, thread_id uuid, rank real, matched_message_id uuid) language sql stable set search_path = '' as $$
  select * from app.postara_search(app.postara_mine(), p_query, p_limit)
$$;
select app.offer('public.search_postara_threads_all(text,integer)', 'authenticated');
